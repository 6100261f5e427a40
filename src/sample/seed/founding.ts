/*
 * Founds the sample group in empty books, up to the point where its monthly history can begin. The
 * business and its treasurer come first, since the later services act in the treasurer's name.
 * Then the clock goes back to the month before the first bills, and fees, houses, accounts,
 * officers and reliefs are written as of that day. The result is a `SampleGroup`, which the steps
 * for the months and for today share: it holds the contexts to act in, the clock, and the ids they
 * look up.
 */
import { hashSync } from 'bcryptjs'
import type { ApprovalCredentials } from '../../access/approvals'
import { listRoles } from '../../access/roles'
import { loadSessionUser } from '../../access/session-user'
import { saveStaffUser } from '../../access/staff'
import { insertRow } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { stableIdFromKey } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { putSetting } from '../../core/settings'
import { nowIso } from '../../core/time'
import { collectorEntryId } from '../../dues/cashbook/collectors/collectors'
import { saveCashAccount } from '../../dues/cashbook/funds-and-accounts'
import { saveOpeningBalances } from '../../dues/cashbook/opening-balances'
import { approveVivovRelief } from '../../dues/community/reliefs/decide-relief'
import { type ReliefRequest, requestVivovRelief } from '../../dues/community/reliefs/request-relief'
import { fundIdFor, listBookCashAccounts } from '../../dues/ledger/funds'
import { addSecondContact } from '../../dues/members/contacts'
import { memberClassIdFor } from '../../dues/members/fees/classes'
import { getVivovMember, type VivovMember } from '../../dues/members/members'
import { saveVivovMember } from '../../dues/members/save-member'
import { saveDuesBillingSettings } from '../../group/billing-settings'
import { savePaymentSettings } from '../../group/payment-settings'
import { todayKeyInZone } from '../../group/settings'
import { changeGroupKind } from '../../setup/change-kind'
import { runVivovSetup } from '../../setup/first-setup'
import { setupBusiness } from '../../setup/setup-business'
import { buildSettings } from '../../shared/build-settings'
import { addMonthsToKey } from '../../shared/periods'
import type { SampleClock } from './clock'
import { sampleGroupConfig, sampleHouses, sampleOfficers, samplePhone } from './residents'

/**
 * There is no user yet: the first one is created in these very books.
 */
export type EmptyBooks = Omit<ServiceContext, 'user'>

/** The sample group while its history is written. */
export interface SampleGroup {
  /** The treasurer's, who owns the books. */
  context: ServiceContext
  /**
   * The same books, with the collector as the acting user.
   */
  collector: ServiceContext
  /**
   * Handed to services that want a second person's consent, while the treasurer remains the acting
   * user.
   */
  chairApproval: ApprovalCredentials
  clock: SampleClock
  /**
   * The real day on which the sample is entered. It stays put while the clock moves, so it tells
   * which days of the running month have come.
   */
  today: string
  /** The three months of its history, and the running one. */
  months: string[]
  /** By the house's code, in the order of the houses. */
  members: Record<string, VivovMember>
  accounts: { cash: string; bank: string }
  fundId(code: string): string
}

/**
 * An occupied house pays 50,000 + 25,000 + 10,000 = 85,000 a month, a shop 120,000, an empty house
 * 50,000 and a plot 25,000.
 */
const fees = [
  { code: 'keamanan', prices: { DIHUNI: 50_000, KOSONG: 50_000, RUKO: 75_000, KAVLING: 25_000 } },
  { code: 'sampah', prices: { DIHUNI: 25_000, KOSONG: 0, RUKO: 35_000, KAVLING: 0 } },
  { code: 'kas', prices: { DIHUNI: 10_000, KOSONG: 0, RUKO: 10_000, KAVLING: 0 } },
]

/** The sample's PIN is no secret, and its dozen approvals would take a cheap phone seconds at the usual cost. */
const CHEAPEST_HASH = 4

/** The group as it stood a week before its first bills. */
export function foundSampleGroup(books: EmptyBooks, clock: SampleClock): SampleGroup {
  const { db } = books
  // Hashed once and shared by the three officers, who all have the same PIN.
  const pin = { pin: buildSettings.samplePin, pinHash: hashSync(buildSettings.samplePin, CHEAPEST_HASH) }
  const business = { name: sampleGroupConfig.name, businessType: 'VIVOV' }
  const contextOf = (userId: string) => ({ ...books, user: loadSessionUser(db, userId) })
  const context = contextOf(setupBusiness(db, business, { ...sampleOfficers.treasurer, ...pin }))
  changeGroupKind(context, 'LINGKUNGAN')
  putSetting(db, 'mapProfileReminder', { dismissedAt: nowIso() }, nowIso())
  // Must be read before the clock is set back, or the history would be counted from the wrong
  // month. On 16 December 2026 the months are 2026-09 to 2026-12.
  const today = todayKeyInZone(db)
  const months = [-3, -2, -1, 0].map(count => addMonthsToKey(today.slice(0, 7), count))

  // With September as the first month, the founding is dated 25 August.
  clock.setTo(addMonthsToKey(months[0], -1), 25, '02:00')
  setUp(context, months[0])
  const fundId = (code: string) => fundIdFor(requireStoreLocationId(db), code)
  const members = addHouses(context, months[0])
  const accounts = openAccounts(context, fundId)
  const addStaff = (officer: keyof typeof sampleOfficers, role: string) => {
    const roleId = listRoles(db).find(({ systemRole }) => systemRole === role)!.id
    return contextOf(saveStaffUser(context, { ...sampleOfficers[officer], ...pin, roleId }))
  }
  const chair = addStaff('chair', 'SUPERVISOR')
  const collector = addStaff('collector', 'PETUGAS')
  const since = `${months[0].slice(0, 4)}-01-01`
  appoint(context, 'BENDAHARA', since)
  appoint(chair, 'KETUA', since)
  appoint(collector, 'PENAGIH', since, ['C', 'D'])

  const chairApproval = { username: sampleOfficers.chair.username, pin: pin.pin }
  const group = { context, collector, chairApproval, clock, today, months, members, accounts, fundId }
  // Comes last, because it needs the saved houses and the chair's login.
  grantReliefs(group)
  return group
}

function setUp(context: ServiceContext, startMonth: string): void {
  const place = { address: 'Jl. Melati Raya, Griya Melati', area: 'Sukamaju, Cilodong, Kota Depok' }
  // No houses are passed here; `addHouses` saves them one by one and keeps the record of each.
  runVivovSetup(context, { ...place, fees, houses: [], startMonth })
  saveDuesBillingSettings(context, { shortName: sampleGroupConfig.shortName })
  const account = {
    bank: 'BRI',
    number: '000001000005003',
    holder: `${sampleGroupConfig.treasurer} Wulandari`,
  }
  savePaymentSettings(context, { transferAccounts: [account] })
}

function addHouses(context: ServiceContext, firstBilledMonth: string): SampleGroup['members'] {
  const { db } = context
  // The order of insertion matters: `liveMonth` derives the day and the method of a payment from a
  // house's place among these keys. Codes such as B-10 are not whole numbers, so the object keeps
  // them in that order.
  const members: SampleGroup['members'] = {}
  for (const { classCode, ...house } of sampleHouses) {
    const classId = memberClassIdFor(requireStoreLocationId(db), classCode)
    // Read back after saving, since later steps need the whole record, such as its `scheduleId`.
    members[house.code] = getVivovMember(
      db,
      saveVivovMember(context, { ...house, classId, firstBilledMonth }),
    )
  }
  addSecondContact(context, members['C-12'].id, { name: 'Bu Wati', phone: samplePhone(99) })
  return members
}

function openAccounts(context: ServiceContext, fundId: SampleGroup['fundId']): SampleGroup['accounts'] {
  // The setup has made both accounts already; they are looked up by type, in the order in which
  // they are unpacked.
  const [cash, bank] = ['CASH_DRAWER', 'BANK'].map(
    wanted => listBookCashAccounts(context.db).find(({ type }) => type === wanted)!.id,
  )
  saveCashAccount(context, { id: bank, name: 'BRI RT 05' })
  // Both sides come to 7,420,000. Change one and the other must follow, or funds and accounts no
  // longer agree.
  saveOpeningBalances(
    context,
    { [cash]: 1_230_000, [bank]: 6_190_000 },
    { [fundId('UMUM')]: 4_930_000, [fundId('SOSIAL')]: 2_490_000 },
  )
  return { cash, bank }
}

/** Written directly: the services begin a term today, and these began before the books did. */
function appoint({ db, user }: ServiceContext, position: string, since: string, blocks?: string[]): void {
  const locationId = requireStoreLocationId(db)
  // Blocks mark a collector, whose id is derived from the user. Other officers get theirs from
  // location and position, so the same office yields the same id again.
  insertRow(db, 'vivov_officers', {
    id: blocks
      ? collectorEntryId(db, locationId, user.id)
      : stableIdFromKey(`vivov-officer|${locationId}|${position}`),
    location_id: locationId,
    user_id: user.id,
    name: user.name,
    position,
    blocks_json: blocks && JSON.stringify(blocks),
    from_on: since,
    created_at: nowIso(),
    updated_at: nowIso(),
  })
}

/** Three are approved, and one waits for the chair. */
function grantReliefs({ context, members, months, chairApproval }: SampleGroup): void {
  const request = (house: string, relief: Omit<ReliefRequest, 'memberId'>) =>
    requestVivovRelief(context, { ...relief, memberId: members[house].id })
  // `more` is added to the first month: from 2026-09 with 5, the relief runs until 2027-02.
  const from = (month: string, more: number) => ({
    fromPeriod: month,
    untilPeriod: addMonthsToKey(month, more),
  })
  // 5000 basis points are half: a fee of 50,000 becomes 25,000.
  const halfForTheElderly = { form: 'PERCENT', bps: 5000, reason: 'Lansia tinggal sendiri' } as const
  const freeAfterMisfortune = { form: 'FREE', reason: 'Musibah', ...from(months[2], 2) } as const
  // A relief names one fee, so C-15 needs two of them, and its `kas` is still charged.
  for (const id of [
    request('B-10', { feeCode: 'keamanan', ...halfForTheElderly, ...from(months[0], 5) }),
    request('C-15', { feeCode: 'keamanan', ...freeAfterMisfortune }),
    request('C-15', { feeCode: 'sampah', ...freeAfterMisfortune }),
  ])
    approveVivovRelief(context, id, chairApproval)
  // The id is dropped and nothing approves it, so C-11 goes on being billed in full.
  request('C-11', { feeCode: 'kas', form: 'FREE', reason: 'Kesulitan ekonomi' })
}
