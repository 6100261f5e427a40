import { customerImporter } from '../../../customers/import/customer-importer'
import { importOpening } from '../../../documents/imports/importer'
import { setOldDepositApart } from '../../ledger/fund-moves'

/** The import of customers in a group that keeps a cash book, which must know of their deposits. */
export const payerImporter: typeof customerImporter = {
  ...customerImporter,
  applyRow(run, planned) {
    setOldDepositApart(run.context, planned.openings.credit, importOpening.note)
    return customerImporter.applyRow(run, planned)
  },
}
