/*
 * Checks the rules of automatic discounts without a database: what a promotion takes off a line,
 * when it holds, which of several wins, and how its stored lists are read. The tables change
 * single fields of one shared promotion that has no limits, so each row shows the effect of just
 * those fields.
 */
import { expect, test } from 'vitest'
import {
  isPromotionEligibleNow,
  type Promotion,
  parsePromotionDays,
  parsePromotionLocations,
  parsePromotionTargets,
  pickBestPromotions,
  promotionAmountForLine,
} from './promotions'

const promotion: Promotion = {
  id: 'p',
  name: 'Diskon',
  type: 'PERCENT_OFF',
  scope: 'ALL',
  targetIds: [],
  value: 1000,
  usageCount: 0,
}
const line = { key: 'a', variantId: 'soap', categoryId: 'clean', unitPrice: 1000, qtyMilli: 7500 }

// The line's gross is 1,000 × 7.5 = 7,500, and 1,000 basis points are a tenth of it. Buy two, get
// one counts whole pieces: 7 pieces hold two groups of three, so 2 × 1,000 comes off.
test.each<[string, Partial<Promotion>, number]>([
  ['a tenth', {}, 750],
  ['an amount off each unit', { type: 'AMOUNT_OFF', value: 100 }, 750],
  ['never more than the price', { type: 'AMOUNT_OFF', value: 5000 }, 7500],
  ['one of three whole units free', { type: 'BUY_X_GET_Y', buyQty: 2, getQty: 1 }, 2000],
  ['nothing free without a number', { type: 'BUY_X_GET_Y', buyQty: 2 }, 0],
  ['nothing for too few', { minQtyMilli: 7501 }, 0],
  ['its category', { scope: 'CATEGORY', targetIds: ['clean'] }, 750],
  ['no other thing', { scope: 'VARIANT', targetIds: ['clean'] }, 0],
  ['nothing of an unknown kind', { type: 'LOTTERY' }, 0],
])('takes off %s', (_, changes, amount) => {
  expect(promotionAmountForLine({ ...promotion, ...changes }, line)).toBe(amount)
})

const friday = { daysOfWeek: [5], timeFrom: '22:00', timeTo: '02:00' }

// 10 January 2025 is a Friday. 01:59 on Saturday still belongs to Friday's night, while 01:00 on
// Friday belongs to Thursday's. Times without a zone are local, so the rows about a bare day need
// a clock seven hours ahead of UTC, where midnight UTC is 07:00.
test.each<[string, Partial<Promotion>, string, boolean]>([
  ['late on its day', friday, '2025-01-10T23:00', true],
  ['past midnight', friday, '2025-01-11T01:59', true],
  ['after its hours', friday, '2025-01-11T02:00', false],
  ['in the night before its day', friday, '2025-01-10T01:00', false],
  ['until an hour', { timeTo: '11:00' }, '2025-01-10T10:59', true],
  ['from an hour', { timeFrom: '17:00' }, '2025-01-10T16:59', false],
  ['all day between equal hours', { timeFrom: '08:00', timeTo: '08:00' }, '2025-01-10T03:00', true],
  ['whatever the hour when it is none', { timeFrom: '25:00' }, '2025-01-10T03:00', true],
  ['from midnight UTC of a bare day', { startsAt: '2025-01-10' }, '2025-01-10T06:59', false],
  ['to midnight UTC of a bare day', { endsAt: '2025-01-10' }, '2025-01-10T07:00', true],
  ['not after it', { endsAt: '2025-01-10' }, '2025-01-10T07:01', false],
  ['not once it is used up', { usageLimit: 3, usageCount: 3 }, '2025-01-10T07:00', false],
  ['not with a code', { code: 'HEMAT' }, '2025-01-10T07:00', false],
])('holds %s', (_, changes, now, holds) => {
  expect(isPromotionEligibleNow({ ...promotion, ...changes }, new Date(now))).toBe(holds)
})

test('each line gets the one that takes the most off; of equal ones the earlier', () => {
  // A tenth of 7,500 is 750, against 375 for the small one. An amount of 0 never becomes an entry.
  const offers = [
    { ...promotion, id: 'small', value: 500 },
    { ...promotion, id: 'first' },
    { ...promotion, id: 'second' },
    { ...promotion, id: 'none', value: 0 },
  ]
  const best = pickBestPromotions([line], offers, new Date())
  expect(best.get('a')).toMatchObject({ promotion: { id: 'first' }, amount: 750 })
})

// The three readers treat one text differently: days keep whole numbers from 0 to 6, targets turn
// numbers into text, and locations keep text only. Without a usable list, days and locations set
// no limit, but targets match nothing.
test.each<[string | null, number[] | undefined, string[], string[] | undefined]>([
  ['[1, 5, 7, "A1"]', [1, 5], ['1', '5', '7', 'A1'], ['A1']],
  ['[]', undefined, [], undefined],
  ['{"a": 1}', undefined, [], undefined],
  ['no JSON', undefined, [], undefined],
  ['', undefined, [], undefined],
  [null, undefined, [], undefined],
])('reads %s as days, targets and locations', (text, days, targets, locations) => {
  expect(parsePromotionDays(text)).toEqual(days)
  expect(parsePromotionTargets(text)).toEqual(targets)
  expect(parsePromotionLocations(text)).toEqual(locations)
})
