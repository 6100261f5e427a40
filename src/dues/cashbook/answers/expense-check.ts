import type { AppDatabase } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { currentGroupKind } from '../../../group/group-kind'
import { potsPlace } from '../../../shared/labels/arisan'
import type { ExpenseCategory } from '../../../shared/labels/cashbook'
import { isHandedOver, listArisanRounds, listArisanSlots, listArisans } from '../../arisan/arisans'
import { checkExpenseDraft, type ExpenseFacts } from '../expense-rules'

export interface TypedExpense extends ExpenseFacts {
  category?: ExpenseCategory | null
  purpose?: string
  /** As its round gives it: see `ExpenseDraft`. */
  period?: string
}

/** What an expense that is being typed brings with it, and where it belongs if it is an arisan's pot. */
export function checkTypedExpense(context: ServiceContext, expense: TypedExpense) {
  const check = checkExpenseDraft(context, expense)
  const { db } = context
  const arisan = listArisans(db).find(({ fund_id }) => fund_id === expense.fundId)
  return {
    ...check,
    potsPlace: isArisanPot(db, expense) ? potsPlace(currentGroupKind(db)) : undefined,
    /** Of the arisan whose money it is: the number of the round whose pot is handed over next. */
    nextRound: arisan && listArisanRounds(db, arisan.id).find(round => !isHandedOver(round))?.no,
  }
}

/** A pot's own round must know of it. Where a group has no chip for it, its size tells: nobody shops for half a pot. */
const isArisanPot = (db: AppDatabase, { category, amount, purpose = '', fundId, period }: TypedExpense) =>
  !period &&
  listArisans(db).some(
    arisan =>
      category === 'SERAH_ARISAN' ||
      (category === 'LAIN' &&
        amount >= (arisan.amount_idr * listArisanSlots(db, arisan.id).length) / 2 &&
        (fundId === arisan.fund_id || /arisan/i.test(purpose))),
  )
