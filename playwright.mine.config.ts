/*
 * Runs the same tests against one build of its own on port 5300, with a shorter time limit.
 */
import base from './playwright.config'
export default { ...base, timeout: 90_000, use: {...base.use, baseURL: 'http://localhost:5300'}, webServer: { ...base.webServer, port: 5300, command: 'npx vite build --outDir /tmp/mine --emptyOutDir --logLevel error --bypass-lock && npx vite preview --outDir /tmp/mine --port 5300 --strictPort --bypass-lock' } }
