import { expect, test } from 'vitest'
import { aShopOfAllTrades } from '../testing/other-editions'
import { createCustomer } from './customers'

test('writing a customer merges the doubles, and what is open in any trade follows the survivor', async () => {
  const { context, customer, add, rows } = await aShopOfAllTrades()
  customer({ id: 'A', phone: '081234567890' })
  customer({ id: 'B', phone: '+6281234567890' })
  const ofB = { customer_id: 'B' }
  const grant = { ...ofB, kind: 'GRANT', qty_milli: 1000, expires_at: '2026' }
  add('held_sales', {
    id: 'h',
    ...ofB,
    status: 'OPEN',
    cart_json: '{"customerId":"B","customerName":"Rina"}',
  })
  add('service_orders', { id: 'open', ...ofB, status: 'READY' }, { id: 'done', ...ofB, status: 'PICKED_UP' })
  add('service_trips', { id: 't1', ...ofB, order_id: 'open' }, { id: 't2', ...ofB, order_id: 'done' })
  add(
    'laundry_quota_txns',
    { id: 'live', ...grant },
    { id: 'expired', ...grant, expires_at: '2024' },
    { id: 'spent', ...grant },
    { id: 'use', ...ofB, kind: 'USE', grant_id: 'spent', qty_milli: -1000 },
  )
  add('vehicles', { id: 'v', ...ofB })
  add('fnb_orders', { id: 'f', ...ofB, status: 'PAID' })

  createCustomer(context, { name: 'Pak Joko', phone: '085600000001' })
  const tables = ['service_orders', 'service_trips', 'laundry_quota_txns', 'fnb_orders'] as const
  expect(
    tables.map(table =>
      rows(table)
        .map(row => row.customer_id)
        .join(''),
    ),
  ).toEqual(['AB', 'AB', 'ABBB', 'B'])
  expect(rows('held_sales')[0].cart_json).toBe('{"customerId":"A","customerName":"Bu Rina"}')
  expect(rows('vehicles')).toMatchObject([{ customer_id: 'A', version: 2 }])
  const { moved } = JSON.parse(rows('audit_logs').at(-1)!.after_json!)
  expect(moved).toEqual({ heldSales: 1, quotaGrants: 1, serviceOrders: 1, vehicles: 1 })
})
