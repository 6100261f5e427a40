import { type AppDatabase, execute, insertRow } from '../core/database'
import { contractTable } from '../core/schema/contract'
import { otherEditionTables } from '../core/schema/other-editions'
import type { NewRow, TableName } from '../core/schema/rows'
import { aShop } from './sales'

/** Makes these the books of an edition that has every table of the suite. */
export function addOtherEditionTables(db: AppDatabase): void {
  const added = Object.entries(otherEditionTables).map(([name, spec]) =>
    contractTable(name as TableName, spec),
  )
  for (const { ddl } of added) execute(db, ddl)
  Object.assign(db, { contract: { ...db.contract, tables: [...db.contract.tables, ...added] } })
}

type Shop = Awaited<ReturnType<typeof aShop>>

/** A shop with all those tables. */
export async function aShopOfAllTrades() {
  const shop = await aShop()
  addOtherEditionTables(shop.db)
  return {
    ...shop,
    add<T extends TableName>(table: T, ...rows: NewRow<T>[]): void {
      for (const row of rows) insertRow(shop.db, table, row)
    },
    /** With more than enough cash. */
    sell: (request: Parameters<Shop['sell']>[0]) =>
      shop.sell({ payments: [{ method: 'CASH', amount: 1_000_000 }], ...request }),
  }
}
