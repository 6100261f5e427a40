import { bench, describe } from 'vitest'
import { aNeighbourhood } from '../../testing/neighbourhood'
import { loadHome } from '../group/home'
import { computeVivovBalances } from './balances'
import { listCashBookEntries } from './cash-book'
import { listBookCashAccounts } from './funds'

// 1,000 houses with three years of payments. The first line of each group is SQLite alone: it reads and adds up
// the same rows.

const context = await aNeighbourhood()
const { db } = context
const prepare = (sql: string) => db.connection.prepare(sql)

