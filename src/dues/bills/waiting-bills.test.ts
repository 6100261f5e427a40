/*
 * Pins the sentence shown to whoever looks for a payer while the month's bills are not out yet.
 * Three tests go through the services with `ask`: drafts, issuing and payments change one group
 * step by step, so each expectation rests on the calls before it. The last test changes a group
 * whose drafts exist and calls `waitingBillsNote` directly.
 */
import { expect, test } from 'vitest'
import { updateRows } from '../../core/database'
import { saveDuesSettings } from '../../group/settings'
import { aGroup, moveClock, type TestGroup } from '../../testing/group'
import { setUpPricedHouses } from '../../testing/priced-houses'
import { waitingBillsNote } from './waiting-bills'

test('where bills are made later in the month, who looks for a payer reads on which day', async () => {
  const { ask } = await aGroup()
  moveClock('2025-01-03')
  const fees = [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }]
  const houses = [{ block: 'A', first: 1, last: 1 }]
  await ask('setup', 'setUp', { address: '', area: '', fees, houses, startMonth: '2025-01', dueDay: 20 })
  // Drafts are asked for before each look. The note names a day only while no bill is waiting, so
  // the answer on the 3rd also proves that none was written early. Day 11 is nine days before due
  // day 20.
  const first = async () => {
    await ask('bills', 'writeDrafts')
    return (await ask('bills', 'owingPayers')).otherPlaces[0]
  }
  expect(await first()).toBe('Tagihan Januari 2025 dibuat tanggal 11.')
  moveClock('2025-01-11')
  expect(await first()).toContain('Tagihan Januari 2025 belum terbit.')
})

test('who comes to pay before the group bills anybody is no riddle, and the way to an earlier month exists', async () => {
  const { ask } = await aGroup({ kind: 'IBADAH' })
  moveClock('2025-01-03')
  const noteOf = async () => {
    const { noBillText, otherPlaces } = await ask('bills', 'owingPayers')
    return noBillText ?? otherPlaces[0]
  }
  const beginWith = (startMonth: string) =>
    ask('setup', 'setUp', { address: '', area: '', fees: [], houses: [], startMonth })
  await beginWith('2025-02')
  await ask('members', 'addPasted', 'Budi')
  expect(await noteOf()).toBe('Belum ada tagihan yang terbit.')
  const { classes } = await ask('members', 'form')
  // Every class gets a price, because `nobodyBilledNote` is asked before `beginningNote` and would
  // answer first if all members were in classes that pay nothing.
  const prices = Object.fromEntries(classes.map(({ id }) => [id, 50_000]))
  await ask('members', 'saveFee', { label: 'Iuran', mandatory: true, everyMonths: 1, prices })
  await ask('members', 'applyFees', '2025-02')
  // January lies before the start in February, and a monthly fee could have begun in January too,
  // so the way to change the start follows.
  expect(await noteOf()).toBe('Mulai ditagih Februari 2025. Bisa diubah di Pengaturan, "Atur kelompok".')
  // This set-up passes no fees, yet the one saved above still counts: January now gets its bill
  // from it.
  await beginWith('2025-01')
  await ask('bills', 'writeDrafts')
  expect(await noteOf()).toContain('Tagihan Januari 2025 belum terbit.')
})

test('who comes to pay before the bills are out is found nowhere among those who owe, and never asked again', async () => {
  const { context, ask } = await aGroup()
  moveClock('2025-01-03')
  const [, second, third] = setUpPricedHouses(context, [{ block: 'A', first: 1, last: 3 }])
  const draft = async () => {
    await ask('bills', 'writeDrafts')
    return (await ask('bills', 'ofMonth')).bills
      .filter(({ status }) => status === 'READY')
      .map(({ id }) => id)
  }
  const list = async () => {
    const { payers, otherPlaces } = await ask('bills', 'owingPayers')
    const waiting = otherPlaces.find(place => place.includes('belum terbit'))
    return [waiting, ...payers.map(({ payer, rest }) => `${payer.slice(0, 3)}: ${rest}`)]
  }
  const pay = (memberId: string, payment: object) =>
    ask('bills', 'pay', {
      memberId,
      invoiceIds: [],
      monthsAhead: 0,
      amount: 50_000,
      method: 'CASH',
      key: memberId,
      ...payment,
    })
  const way = 'Ketuk "Terbitkan semua" di tab Tagihan, lalu semua yang belum bayar ada di sini.'

  await draft()
  // The month ahead is January itself: A-2 has no READY bill in the next draft and owes only
  // February's 50,000 at the end. The note still says "Tagihan" without a number, as this alone
  // does not make the month count as issued.
  await pay(second, { monthsAhead: 1 })
  expect(await list()).toEqual([`Tagihan Januari 2025 belum terbit. ${way}`])
  const [ofFirst, ofThird] = await draft()
  await ask('bills', 'issue', ofFirst)
  // With A-1 issued, the month is partly out, so the note counts what still waits: A-3 alone.
  expect(await list()).toEqual([`1 tagihan Januari 2025 belum terbit. ${way}`, 'A-1: 50000'])
  await ask('bills', 'issueAll', [ofThird])
  await pay(third, { invoiceIds: [ofThird] })
  expect(await list()).toEqual([undefined, 'A-1: 50000'])

  moveClock('2025-02-03')
  await ask('bills', 'issueAll', await draft())
  expect(await list()).toEqual([undefined, 'A-1: 100000', 'A-2: 50000', 'A-3: 50000'])
})

const mayOnlyTakeMoney = new Set(['services.operate', 'sales.checkout'])

// Each row holds a change to the group and the text expected behind the first sentence. The
// leading space belongs to that text, so a note without advice must end at its full stop.
test.each<[string, (group: TestGroup) => unknown, string]>([
  [
    'a congregation, whose home has no tab for bills',
    ({ db }) => saveDuesSettings(db, { groupKind: 'IBADAH' }),
    ' Ketuk "Tagihan Januari 2025 siap dikirim" di Beranda dan "Terbitkan semua", lalu semua yang belum bayar ada di sini.',
  ],
  [
    'an officer who may only take money',
    ({ context }) => Object.assign(context, { user: { ...context.user, permissions: mayOnlyTakeMoney } }),
    '',
  ],
  [
    'bills that must be checked one by one',
    ({ db }) => updateRows(db, 'bill_invoices', { edited_devices_json: '["A1","B2"]' }, 'true', []),
    '',
  ],
])('nobody is told to issue bills in a way that is not there: %s', async (_, change, way) => {
  const group = await aGroup()
  setUpPricedHouses(group.context, [{ block: 'A', first: 1, last: 1 }])
  // The drafts come before the change, since the last row can only mark bills that exist already.
  await group.ask('bills', 'writeDrafts')
  change(group)
  expect(waitingBillsNote(group.context)).toBe(`Tagihan Januari 2025 belum terbit.${way}`)
})
