import { customerImporter } from '../../../customers/import/customer-importer'
import { openingEntryId } from '../../../customers/import/opening-balances'
import { importOpening } from '../../../documents/imports/importer'
import { setOldDepositApart } from '../../ledger/fund-moves'

/** The import of customers in a group that keeps a cash book, which must know of their deposits. */
export const payerImporter: typeof customerImporter = {
  ...customerImporter,
  applyRow(run, planned) {
    const { credit } = planned.openings
    if (credit !== 0) {
      const id = openingEntryId(run.context.db, 'vivov_fund_moves', planned.number, credit)
      setOldDepositApart(run.context, credit, importOpening.note, id)
    }
    return customerImporter.applyRow(run, planned)
  },
}
