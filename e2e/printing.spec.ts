/*
 * Follows a receipt and the recap of a shift out of the program in two ways: over a serial
 * printer, and as a file or shared text where the browser has no serial port. Each test first
 * swaps browser functions with an init script, which runs before the page's own code. Both then go
 * through the same payment and closing of the shift, and read the outcome from a property that the
 * script left on `window`.
 */
import { expect, type Page, test } from '@playwright/test'
import { createGroup, goBack, issueBills, openSettings, savePayment, setUpHouses } from './steps'

/** The browser's own list of printers can't be driven: this one stands in for it, and keeps what is printed. */
function pairPrinter(): void {
  // Lives on `window` because the script runs inside the page and shares no variables with the
  // test, which reads it back by name.
  const paper = Object.assign(window, { printed: '' })
  let ports: object[] = []
  const port = {
    writable: null as WritableStream | null,
    async open() {
      // Each opening gets a fresh stream, since one that was closed takes no more bytes.
      port.writable = new WritableStream({
        write(bytes) {
          // One character for each byte, so plain text can still be searched for among the
          // printer's control bytes.
          paper.printed += String.fromCharCode(...bytes)
        },
      })
    },
    async close() {
      port.writable = null
    },
  }
  const serial = {
    // Empty until `requestPort` was called, as a browser lists only the ports that a person has
    // granted.
    getPorts: async () => ports,
    async requestPort() {
      ports = [port]
      return port
    },
  }
  // `serial` is a getter on the prototype, without a setter: assigning to `navigator.serial` would
  // not replace it.
  Object.defineProperty(Navigator.prototype, 'serial', { value: serial })
}

/**
 * Returns the button of the receipt without tapping it: one test prints with it, the other only
 * reads its label.
 */
async function payFirstBill(page: Page) {
  await setUpHouses(page, { A: 1 })
  await issueBills(page)
  await page.getByTestId('nav-members').click()
  await page.getByTestId('house-A-1').click()
  await page.getByTestId('member-pay').click()
  await savePayment(page)
  return page.getByTestId(/^receipt-print-/)
}

async function closeShift(page: Page): Promise<void> {
  await page.getByTestId('pay-close').click()
  // The payment has to be gone before the step back, which is meant for the page below it.
  await expect(page.getByTestId('pay-done')).toBeHidden()
  await goBack(page)
  await page.getByTestId('nav-home').click()
  await page.getByTestId('home-shift').click()
  await page.getByTestId('shift-close').click()
  await page.getByTestId('shift-counted').fill('85000')
  await page.getByTestId('shift-close-ok').click()
}

test('with a printer the resident gets a kuitansi on paper, and the shift its recap', async ({ page }) => {
  await page.addInitScript(pairPrinter)
  await createGroup(page)
  await openSettings(page, 'printer')
  await page.getByTestId('printer-choose').click()
  await expect(page.getByTestId('printer-test')).toBeVisible()
  await goBack(page)
  await goBack(page)

  await (await payFirstBill(page)).getByText('Cetak').click()
  await expect(page.getByText('Kuitansi tercetak di printer')).toBeVisible()
  expect(await page.evaluate('printed')).toMatch(/KWT-\d{8}-0001/)
  await closeShift(page)
  await expect(page.getByText('Rekap shift tercetak di printer')).toBeVisible()
})

test('a browser that reaches no printer offers a file and shares the recap', async ({ page }) => {
  await page.addInitScript(() => {
    // Has to be deleted where it is defined; deleting it from `navigator` itself would leave it
    // reachable through the prototype.
    Reflect.deleteProperty(Navigator.prototype, 'serial')
    navigator.share = async data => void Object.assign(window, { shared: data?.text })
    navigator.canShare = () => true
  })
  await createGroup(page)
  await expect(await payFirstBill(page)).toHaveText('PDF')
  await closeShift(page)
  // Sharing may finish after the tap has returned, so the value is asked for until it is there.
  await expect.poll(() => page.evaluate('window.shared')).toContain('REKAP SHIFT')
})
