import { writtenMonths } from '../../../shared/dates'

/*
 * People send the same list to tell who has paid: "Bu Lilis lunas sampai Maret", "Pak Joko (nunggak 3 bln)". Nobody may get
 * such a name, and be asked for months that are paid.
 */

const settled = 'sudah|sdh|udah|udh|belum|blm'
const ways = 'transfer|trf|tf|tunai|cash'
const payment = new RegExp(
  `(?<![\\p{L}\\p{M}\\d])(?:lunas|(?:me)?nunggak|tunggakan|h?utang|(?:di)?bayar|byr|(?:${settled})(?= (?:setor|iuran|${ways}))|(?:${settled}|${ways})(?=[^\\p{L}\\d]*$))(?![\\p{L}\\p{M}\\d])`,
  'iu',
)

const until = new RegExp(
  `(?<!\\p{L})(?:s/d|(?:s\\.?d\\.?|sampai|hingga) (?:bulan |bln |akhir )?(?:${writtenMonths.join('|')})(?!\\p{L}))`,
  'iu',
)

export const nameTellsOfPayment = (name: string): boolean => payment.test(name) || until.test(name)

/** Behind other words of a remark, "s/d Maret" may be the end of a lease. */
export const remarkTellsOfPayment = (remark: string): boolean =>
  payment.test(remark) || remark.search(until) === 0
