/*
 * Changes names, families and payments at random on two phones and checks that money stays with
 * the family that paid it. The test records who really lives in each home, under which contact,
 * and how much each family has paid. The acts change the books first and that record afterwards,
 * so a refused act does not disturb it. At each tenth step the phones sync, and expectTheirs
 * compares both databases with the record, following contacts that were merged.
 */
import { expect, test } from 'vitest'
import { queryAll } from '../../core/database'
import { inBooksOf } from '../../core/device-location'
import type { ServiceContext } from '../../core/service-context'
import { resolveMergedCustomerId } from '../../customers/families'
import { runVivovSetup } from '../../setup/first-setup'
import { AppError, unlessRefused } from '../../shared/errors'
import { together, twoPhones } from '../../testing/connected'
import { aGroup } from '../../testing/group'
import { anIssuedBill } from '../../testing/issued-bill'
import { randomNumbers } from '../../testing/random'
import { createArisanGroup } from '../arisan/arisan-group'
import { payMemberInvoices } from '../bills/pay-member-invoices'
import { getVivovMember, isDefaultPayerName } from '../members/members'
import { changeMainContact } from '../members/move-in'
import { createMemberFromForm } from '../members/save-member'
import { updateVivovMember } from '../members/update-member'

const STEPS = 100

test.each([1, 2])(
  'whoever is typed over whom, at home and in the arisan, money stays with the family that paid it (%i)',
  async seed => {
    const group = await aGroup()
    // Four houses for five families, so one family starts without a house and can move in later.
    const houses = [{ block: 'A', first: 1, last: 4 }]
    runVivovSetup(group.context, { address: '', area: '', fees: [], houses, startMonth: '2025-01' })
    const arisan = createArisanGroup(group.context, 'Arisan PKK')
    const families = ['Adi', 'Edi', 'Joko', 'Tono', 'Umar'].map((name, place) => ({
      names: [`Pak ${name}`, `Bu ${name}`],
      phone: `08123456780${place}`,
      paid: 0,
    }))
    type Family = (typeof families)[number]

    /** Who really lives where, and as whose contact they moved in. */
    const homes = new Map<string, { family: Family; contact: string; books: string | null }>()
    // Contacts of earlier homes stay in this map, so money paid under them still leads to the
    // right family after a move.
    const familyOf = new Map<string, Family>()
    // Reads the contact from the database, so it has to run after the member was changed. The
    // books default to those already noted for the home; the first call for a home must pass them,
    // since there is no entry yet. Passing null counts as passing them.
    function settle({ db }: ServiceContext, id: string, family: Family, books = homes.get(id)!.books) {
      const contact = getVivovMember(db, id).customerId!
      homes.set(id, { family, contact, books })
      familyOf.set(contact, family)
    }
    const ids = queryAll<{ id: string }>(group.db, 'SELECT id FROM vivov_members ORDER BY code')
    for (const [place, { id }] of ids.entries()) settle(group.context, id, families[place], null)
    // The first three families are also members of the arisan, under their second name, so one
    // family can have contacts in two sets of books.
    inBooksOf(group.db, arisan, () => {
      for (const family of families.slice(0, 3))
        settle(group.context, createMemberFromForm(group.context, { name: family.names[1] }), family, arisan)
    })
    // The step in the period tells the bills of one home apart. upTo is defined further down,
    // which works because no bill is made before that line has run.
    const bill = (phone: ServiceContext, id: string, step: number | string) =>
      anIssuedBill(phone, id, { period: `X:${step}`, amount: upTo(5) * 10_000 })

    const random = randomNumbers(seed * 20_250_115)
    const upTo = (limit: number) => 1 + Math.floor(random() * limit)
    const oneOf = <V>(values: readonly V[]): V => values[Math.floor(random() * values.length)]
    for (const [id, { books }] of homes) inBooksOf(group.db, books, () => bill(group.context, id, 'first'))
    const { a, b } = await twoPhones(group)

    function type(phone: ServiceContext, id: string, family: Family, isSame: boolean): void {
      const member = getVivovMember(phone.db, id)
      // A mended entry may keep the phone number that is already there; for a newcomer the
      // alternative is an empty one.
      const typed = {
        name: oneOf(family.names),
        phone: oneOf([family.phone, isSame ? member.contactPhone : '']),
      }
      // Nobody is asked about who had no name.
      if (!isSame && isDefaultPayerName(member.contactName)) changeMainContact(phone, id, typed)
      else
        try {
          updateVivovMember(phone, id, typed)
        } catch (error) {
          // SAME_PERSON is a question and not a failure: the update is repeated with the answer
          // whether this is the same person. Other errors go on to the caller.
          if (!(error instanceof AppError && error.code === 'SAME_PERSON')) throw error
          updateVivovMember(phone, id, typed, isSame)
        }
    }
    const acts = {
      pay(phone: ServiceContext, id: string, family: Family, step: number) {
        // Up to 90,000 is paid on a bill of at most 50,000, so both part payments and overpayments
        // occur.
        const payment = { invoiceIds: [bill(phone, id, step)], amount: upTo(9) * 10_000 }
        payMemberInvoices(phone, { ...payment, method: 'CASH', key: `k${step}` })
        family.paid += payment.amount
      },
      mend: (phone: ServiceContext, id: string, family: Family) => type(phone, id, family, true),
      moveIn(phone: ServiceContext, id: string, leaving: Family, step: number) {
        // The newcomers may already live in another home, so a family can hold several at once.
        const family = oneOf(families.filter(other => other !== leaving))
        type(phone, id, family, false)
        // Comes before the bill, so that a failure there still leaves the move on record.
        settle(phone, id, family)
        bill(phone, id, step)
      },
    }

    function expectTheirs({ db }: ServiceContext, where: string): void {
      for (const [id, { contact }] of homes)
        expect(getVivovMember(db, id).customerId, where).toBe(resolveMergedCustomerId(db, contact))
      // UNION ALL keeps equal rows: two bills of one customer, each with 20,000 paid, must count
      // as 40,000.
      const money = queryAll<{ id: string; paid: number }>(
        db,
        `SELECT customer_id AS id, sum(amount) AS paid FROM (
           SELECT customer_id, paid_idr AS amount FROM bill_invoices
           UNION ALL SELECT customer_id, amount FROM customer_credits) GROUP BY customer_id`,
      )
      // Several customer ids can lead to one family, through a merge or through different homes,
      // so their sums are added up.
      const paidBy = (family: Family) =>
        money
          .filter(({ id }) => familyOf.get(resolveMergedCustomerId(db, id)) === family)
          .reduce((sum, { paid }) => sum + paid, 0)
      expect(families.map(paidBy), where).toEqual(families.map(({ paid }) => paid))
    }

    for (let step = 0; step < STEPS; step++) {
      const { context: phone } = oneOf([a, b])
      const [id, { family, contact, books }] = oneOf([...homes])
      const name = oneOf(['pay', 'pay', 'mend', 'mend', 'moveIn'] as const)
      // A phone that has not heard of the latest move would act for the wrong family, so it sits
      // this step out.
      const isHeardOf = getVivovMember(phone.db, id).customerId === resolveMergedCustomerId(phone.db, contact)
      if (isHeardOf)
        unlessRefused(() => inBooksOf(phone.db, books, () => acts[name](phone, id, family, step)), undefined)
      // Syncs and checks at steps 9, 19 and so on up to 99, so phones act apart for up to ten
      // steps.
      if (step % 10 < 9) continue
      await together(a, b)
      for (const { context } of [a, b]) expectTheirs(context, `step ${step}`)
    }
  },
)
