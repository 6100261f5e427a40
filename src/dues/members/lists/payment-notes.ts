import { writtenMonths } from '../../../shared/dates'

/*
 * People send the same list to tell who has paid: "Bu Lilis lunas sampai Maret", "Pak Joko (nunggak 3 bln)". Nobody may get
 * such a name, and be asked for months that are paid.
 */

const done = 'sudah|sdh|udah|udh'
const settled = `${done}|belum|blm`
const ways = 'transfer|trf|tf|tunai|cash'
const banks = 'bca|bri|bni|btn|bsi|mandiri|cimb|danamon|permata|jago|seabank|dana|ovo|gopay|shopeepay|qris'
const payment = new RegExp(
  `(?<![\\p{L}\\p{M}\\d])(?:lunas|(?:me)?nunggak|tunggakan|h?utang|(?:di)?bayar|byr|(?:${settled})(?= (?:setor|iuran|${ways}))|(?:${ways}) (?:${banks})|(?:${settled}|${ways})(?=[^\\p{L}\\d]*$))(?![\\p{L}\\p{M}\\d])`,
  'iu',
)

const month = writtenMonths.join('|')

/** "Mei Mei" is a name. */
const severalMonths = new RegExp(
  `(?<!\\p{L})(${month})(?!\\p{L})[^\\p{L}]+(?:dan )?(?!\\1(?!\\p{L}))(?:${month})(?!\\p{L})`,
  'iu',
)

const until = new RegExp(
  `(?<!\\p{L})(?:s/d|(?:s\\.?d\\.?|sampai|hingga) (?:bulan |bln |akhir )?(?:${month})(?!\\p{L}))`,
  'iu',
)

export const nameTellsOfPayment = (name: string): boolean =>
  [payment, until, severalMonths].some(form => form.test(name))

/** Behind other words of a remark, "s/d Maret" may be the end of a lease. */
export const remarkTellsOfPayment = (remark: string): boolean =>
  payment.test(remark) || remark.search(until) === 0

/** No telephone number. */
const sum = '(?:rp[. ]*)?(?!0|628)(?:\\d{5,6}|(?:\\d[.,])?\\d{1,3}(?:[.,]\\d{3}| ?(?:rb|ribu|k)))'
const day = `(?:\\d{1,2} )?(?:${month})(?: 20\\d\\d)?|tgl \\d{1,2}|\\d{1,2}[/-]\\d{1,2}(?:[/-](?!${sum}(?![\\p{L}\\d]))\\d{2,4})?`
/** Of a savings circle, also who has had the pot. */
const paid = `${done}|lunas|bayar|byr|setor|dapat|dpt|menang|narik|ok|via|lewat|ke|${ways}|${banks}|${day}|${sum}`

const marks = '✅☑✔✓√❌✖✗✘'

const word = `[^\\p{L}\\d]*(?:${paid})(?![\\p{L}\\p{M}\\d])`

/**
 * To the end of the line. A short number alone may be a house or a share. Each word is read in one way (`(?=(…))\\1`): with
 * two, a long row of dates would take ages.
 */
const noteBehindMark = new RegExp(
  `\\(?[${marks}](?<=\\p{L}[^${marks}]*.)(?=.*(?:\\p{L}|\\d{3}))(?:(?=(${word}))\\1)+[^\\p{L}\\d]*$`,
  'iu',
)

/**
 * "Budi ✅ tf BCA" says no more than "Budi ✅". Several months may have been paid ahead: such a line stays, for somebody to
 * look at.
 */
export const withoutPaidNotes = (text: string): string =>
  text.replace(/.+/g, line => (severalMonths.test(line) ? line : line.replace(noteBehindMark, '')))
