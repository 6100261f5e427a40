import type { ServiceContext } from '../../../core/service-context'
import type { ImportTable } from '../../../documents/tabular-file'
import { groupKindWords } from '../../../group/group-kind'
import { canSaveMemberImport, planMemberImport } from '../import/member-import'

/** What an officer is shown of a file before anything is saved. */
export function previewMemberImport(context: ServiceContext, table: ImportTable) {
  const plan = planMemberImport(context, table)
  const wrong = plan.rows.filter(({ problems }) => problems.length > 0)
  const sound = plan.rows.filter(({ problems }) => problems.length === 0)
  return {
    notes: plan.notes,
    /** The wrong ones first: among two hundred nobody would find them. */
    rows: [...wrong, ...sound].map(({ rowNumber, draft, problems, notes, isSkipped }) => ({
      rowNumber,
      title: [`Baris ${rowNumber}`, draft.code, draft.name].filter(Boolean).join(' · '),
      phone: draft.phone,
      problems,
      notes,
      isSkipped,
    })),
    wrongRows: wrong.length,
    memberWord: groupKindWords(context.db).member.toLowerCase(),
    /** Those that bring something. */
    readyRows: sound.filter(({ isSkipped }) => !isSkipped).length,
    canSave: canSaveMemberImport(plan),
  }
}
