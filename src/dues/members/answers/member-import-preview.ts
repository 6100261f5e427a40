import type { ServiceContext } from '../../../core/service-context'
import type { ImportTable } from '../../../documents/tabular-file'
import { newMemberRows, planMemberImport } from '../import/member-import'

/** What an officer is shown of a file before anything is saved. */
export function previewMemberImport(context: ServiceContext, table: ImportTable) {
  const plan = planMemberImport(context, table)
  const wrongRows = plan.rows.filter(({ problems }) => problems.length > 0).length
  return {
    notes: plan.notes,
    rows: plan.rows.map(({ rowNumber, draft, problems, notes }) => ({
      rowNumber,
      title: [`Baris ${rowNumber}`, draft.code, draft.name].filter(Boolean).join(' · '),
      problems,
      notes,
    })),
    wrongRows,
    newRows: newMemberRows(plan).length,
    canSave: plan.rows.length > 0 && wrongRows === 0,
  }
}
