/*
 * Runs two bills without a block, parted by the bills of block A, through `withBlockHeadings` and
 * checks the headings set between them.
 */
import { expect, test } from 'vitest'
import type { KitInvoice } from '../kit-invoices'
import { withBlockHeadings } from './block-headings'

test('every heading is a row of its own, though houses without a block stand among the others', () => {
  const bill = (id: string, block: string, status: KitInvoice['status']) =>
    ({ id, block, status }) as KitInvoice
  const bills = [
    bill('7', '', 'PAID'),
    bill('A-1', 'A', 'READY'),
    bill('A-2', 'A', 'VOID'),
    bill('RUKO', '', 'SENT'),
  ]
  const rows = withBlockHeadings(bills, 'Blok')
  const headings = rows.flatMap(row => ('id' in row ? [] : row))
  // READY and VOID go uncounted, so block A gets no paid text.
  expect(headings.map(({ title, paidText }) => [title, paidText])).toEqual([
    ['Tanpa blok', '1 dari 2 lunas'],
    ['Blok A', undefined],
    ['Tanpa blok', '1 dari 2 lunas'],
  ])
  expect(new Set(headings.map(({ key }) => key)).size).toBe(3)
})
