import { hasSeveralStoreLocations, inBooksOf } from '../../../core/device-location'
import { hasPermission, type ServiceContext } from '../../../core/service-context'
import { businessName } from '../../../group/business-profile'
import { currentGroupKind, isArisanGroupLocation } from '../../../group/group-kind'
import { canManageVivov, canSeeFinance, canSeeNames, requireVivovManage } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { isGroupSetUp } from '../../../setup/first-setup'
import { payerLabel } from '../../bills/kit-invoices'
import { computeVivovBalances } from '../../ledger/balances'
import { generalFund } from '../../ledger/funds'
import { defaultPayerName, loadVivovMembers } from '../../members/members'
import { otherGroupLocation } from '../arisan-group'
import {
  type Arisan,
  type ArisanSlot,
  arisanSlotNames,
  isHandedOver,
  listArisanRounds,
  listArisanSlots,
  listArisans,
  loadArisan,
  slotMemberIds,
} from '../arisans'
import { readPots } from '../pots'
import { arisanTurns } from '../turns'

export function loadArisanList(context: ServiceContext) {
  const leftIn = leftWhenOver(context)
  const shown = (arisan: Arisan) => {
    const { id, name, amount_idr, schedule } = arisan
    const rounds = listArisanRounds(context.db, id)
    return {
      id,
      name,
      amount: amount_idr,
      every: schedule.every,
      rounds: rounds.length,
      handedOver: rounds.filter(isHandedOver).length,
      nextMeetOn: rounds.find(round => !isHandedOver(round))?.meet_on,
      left: leftIn(arisan),
    }
  }
  return { canManage: canManageVivov(context), arisans: listArisans(context.db).map(shown) }
}

/** Tells of each circle what its fund still holds after the last payout. */
function leftWhenOver(context: ServiceContext): (arisan: Arisan) => number {
  const funds = canSeeFinance(context) ? computeVivovBalances(context.db).funds : []
  return ({ status, fund_id }) =>
    (status === 'SELESAI' && funds.find(({ id }) => id === fund_id)?.balance) || 0
}

export function loadArisanForm(context: ServiceContext) {
  const { db } = context
  requireVivovManage(context)
  return {
    today: todayKeyInZone(db),
    /** Where the food money goes: it isn't called the same in every kind of group. */
    generalFundName: generalFund(db)?.name,
    members: loadVivovMembers(db, { status: 'AKTIF' }).map(({ id, code, contactName }) => ({
      id,
      label: payerLabel(code, contactName === defaultPayerName(code) ? '' : contactName),
    })),
  }
}

/** Tells slots as this officer may see them. */
export function slotViewer(context: ServiceContext, arisanId: string) {
  const names = arisanSlotNames(context.db, arisanId, canSeeNames(context) ? 'name' : 'code')
  return ({ id, no }: ArisanSlot) => ({ id, no, names: names.get(id) ?? '' })
}

export function loadArisanDetail(context: ServiceContext, id: string) {
  const { db } = context
  const arisan = loadArisan(db, id)
  const shown = slotViewer(context, id)
  const turns = arisanTurns(db, arisan)
  const pots = canSeeFinance(context) ? readPots(db, arisan) : undefined
  const rounds = listArisanRounds(db, id).map(round => {
    const winner = turns.get(round.id)
    return {
      id: round.id,
      no: round.no,
      meetOn: round.meet_on,
      winner: winner && shown(winner),
      payout: isHandedOver(round) ? round.payout_idr : undefined,
      late: pots?.get(round.id)?.late || undefined,
    }
  })
  return {
    name: arisan.name,
    amount: arisan.amount_idr,
    cut: arisan.cut_idr,
    every: arisan.schedule.every,
    order: arisan.order_mode,
    lateRule: arisan.late_rule,
    left: leftWhenOver(context)(arisan),
    rounds,
    slots: listArisanSlots(db, id).map(slot => ({
      ...shown(slot),
      round: rounds.find(({ winner }) => winner?.id === slot.id)?.no,
    })),
  }
}

/** What a member who wants to stop still has in running arisans, whose terms nobody can change. */
export function loadArisanPart(context: ServiceContext, memberId: string) {
  const { db } = context
  requireVivovManage(context)
  const parts = listArisans(db, true).flatMap(arisan => {
    const turns = arisanTurns(db, arisan)
    const winners = listArisanRounds(db, arisan.id)
      .filter(isHandedOver)
      .map(round => turns.get(round.id)?.id)
    return listArisanSlots(db, arisan.id)
      .filter(slot => slotMemberIds(slot).includes(memberId))
      .map(({ id }) => ({ isDrawn: arisan.order_mode !== 'URUT', hasWon: winners.includes(id) }))
  })
  return parts.find(({ hasWon }) => !hasWon) ?? parts.at(0)
}

/**
 * The home's way between the main group and its arisan group, or to making one. `countWaiting` tells how much waits for
 * this officer in the books that are open: nobody looks into the other group's without being told.
 */
export function loadArisanGroupCard(
  context: ServiceContext,
  countWaiting: (context: ServiceContext) => number,
) {
  const { db } = context
  const other = otherGroupLocation(db)
  const leadsBack = isArisanGroupLocation(db)
  return {
    // A group's only place is called "Toko Utama" in the books, and by the group's name everywhere else.
    other: other && leadsBack && !hasSeveralStoreLocations(db) ? { ...other, name: businessName(db) } : other,
    leadsBack,
    waiting: other ? inBooksOf(db, other.id, () => countWaiting(context)) : 0,
    /** A group that is an arisan itself has its other circles among its rounds. */
    canCreate:
      hasPermission(context, 'settings.manage') && isGroupSetUp(db) && currentGroupKind(db) !== 'ARISAN',
  }
}
