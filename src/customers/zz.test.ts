import { test } from 'vitest'
import { inTransaction } from '../core/database'
import { memoryDatabase } from '../testing/database'
import { createCustomer } from './customers'
test('time', () => {
  const db = memoryDatabase()
  const context = { db, files: undefined as never, progress: () => {}, user: { id: 'u', name: '', roleName: '', systemRole: null, permissions: new Set(['customers.manage']) } }
  let t = performance.now()
  inTransaction(db, () => {
  for (let i = 0; i < 5000; i++) { createCustomer(context, { name: 'x' + i, phone: '0812' + (10000000 + i) })
    if (i % 1000 === 999) { console.log(i + 1, Math.round(performance.now() - t)); t = performance.now() } }
  })
}, 200000)
