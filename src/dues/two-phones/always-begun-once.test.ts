/*
 * Lets two phones begin the same books in different ways, take income, close January and sync over
 * a faulty line, in an order drawn from a seed. The test keeps its own tally of the income
 * received and compares it with the books at the end. The acts work on what their phone knows at
 * that moment, so the phones can contradict each other until they sync. After some final rounds
 * both must hold the same rows, and the total must be the cash held at the start plus the income.
 */
import { expect, test } from 'vitest'
import { queryOne } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { unlessRefused } from '../../shared/errors'
import { syncNow } from '../../sync/run'
import { switchSyncOff, switchSyncOn } from '../../sync/switch'
import { sharedRows, together, twoPhones } from '../../testing/connected'
import { aTable } from '../../testing/files'
import { aGroup, moveClock } from '../../testing/group'
import { randomNumbers } from '../../testing/random'
import { importOldCashBook } from '../cashbook/old-book/import-old-book'
import { saveOpeningBalances } from '../cashbook/opening-balances'
import { recordOtherIncome } from '../cashbook/other-income'
import { publishClosing } from '../closings/closing-steps'
import { reportOfTheBooks } from '../closings/report/reports'
import { computeVivovBalances } from '../ledger/balances'
import { listActiveFunds, listBookCashAccounts } from '../ledger/funds'

/** What the group holds in cash before it uses the program. */
const HELD = 5_000_000
const JANUARY = '2025-01'

// Each of these ends wrong when one of the rules for beginnings is missing.
test.each([6, 11, 28, 41, 52, 65, 72, 98])(
  'however two phones begin the books and close January, the money is there once (%i)',
  async seed => {
    const { a, b, server } = await twoPhones(await aGroup())
    // The draws depend on the seed alone, so a failing case can be run again with the same
    // choices.
    const random = randomNumbers(seed * 7919)
    const oneOf = <V>(values: readonly V[]): V => values[Math.floor(random() * values.length)]
    let received = 0

    const placesOf = ({ db }: ServiceContext) => [listBookCashAccounts(db)[0].id, listActiveFunds(db)[0].id]
    /** Honest, and of what this phone knows. */
    function countOf(phone: ServiceContext) {
      // total() gives 0 where no sale is known yet; sum() would give NULL and spoil the addition
      // below. A phone that knows two incomes of 1,000 counts 5,002,000, even if the other phone
      // took a third.
      const known = "SELECT total(amount) AS sum FROM account_transactions WHERE ref_type = 'sale'"
      const { sum } = queryOne<{ sum: number }>(phone.db, known)!
      const [account] = placesOf(phone)
      const causes = { [account]: 'REAL' } as const
      return { actual: { [account]: HELD + sum }, reason: 'dihitung', causes }
    }
    const type = (amount: number) => (phone: ServiceContext) => {
      const [account, fund] = placesOf(phone)
      saveOpeningBalances(phone, { [account]: amount }, { [fund]: amount })
    }
    // The beginnings disagree on purpose: the full amount, nothing, or an old book whose 4,000,000
    // and 1,000,000 add up to HELD.
    const acts = [
      type(HELD),
      type(0),
      (phone: ServiceContext) =>
        importOldCashBook(
          phone,
          aTable('tanggal;keterangan;masuk;keluar', ';Saldo awal;4.000.000;', '1/7/2024;Iuran;1.000.000;'),
          placesOf(phone)[0],
          { remainder: HELD },
        ),
      (phone: ServiceContext) => publishClosing(phone, JANUARY, { count: countOf(phone) }),
      (phone: ServiceContext) => {
        // The tally grows only after the income is recorded, so a refused one is not counted and
        // its key is used again, while each recorded one has a different key.
        const income = { requestKey: `${received}`, amount: 1000, kind: 'LAIN', method: 'CASH' }
        recordOtherIncome(phone, { ...income, fundId: placesOf(phone)[1] })
        received += income.amount
      },
    ]
    async function meet({ env }: typeof b) {
      // About half of the meetings lose a push or a pull.
      if (random() < 0.5) server.spoil(oneOf(['/push', '/pull']), 'drop')
      await syncNow(env.syncService)
      server.passTime(100)
    }
    // Starts at 10 so that the hour has two digits, as the time format needs.
    for (let hour = 10; hour < 24; hour++) {
      moveClock(`2025-02-03T${hour}:00`)
      const phone = oneOf([a, b])
      // Of the draws, 30% sync, 5% switch sync off, 5% switch it on and the other 60% try an act,
      // which may be refused.
      const chance = random()
      if (chance < 0.3) await meet(phone)
      else if (chance < 0.35) switchSyncOff(phone.env)
      else if (chance < 0.4) await switchSyncOn(phone.env)
      else unlessRefused(() => oneOf(acts)(phone.context), undefined)
    }

    // Sync may have been left off, so it is switched on first. Taking turns lets each phone
    // receive what the other wrote after an earlier round.
    for (const { env } of [a, b, a, b, a, b]) {
      await switchSyncOn(env)
      await syncNow(env.syncService)
    }
    await together(a, b)
    expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
    moveClock('2025-03-03')
    // Books that were begun with 0 reach HELD only through a count, so January is closed now if no
    // phone managed it before.
    const isClosed = queryOne(a.db, "SELECT 1 FROM vivov_closings WHERE status = 'TERBIT'")
    if (!isClosed) publishClosing(a.context, JANUARY, { count: countOf(a.context) })
    const { total } = computeVivovBalances(a.db)
    // After three incomes both figures must be 5,003,000: the balance of today and the closing
    // total in February's report.
    expect([total, reportOfTheBooks(a.context, '2025-02').closing.total]).toEqual([
      HELD + received,
      HELD + received,
    ])
  },
)
