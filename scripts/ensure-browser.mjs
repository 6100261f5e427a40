// The browser tests need a Chromium. They are never skipped: without one, this ends the test run.
import { findBrowser, installBrowser } from './find-browser.mjs'

if (!findBrowser()) {
  try {
    installBrowser()
  } catch (error) {
    console.error(String(error))
  }
  if (!findBrowser()) {
    console.error(
      'The tests need Chromium, and it could not be installed. Install it, or name its program in CHROMIUM_PATH.',
    )
    process.exit(1)
  }
}
