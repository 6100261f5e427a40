import { labelOf } from './label-of'

/** How a bill can be paid, and the payment method of the sale that records it. */
export const billPaymentMethods = [
  { code: 'CASH', label: 'Tunai', saleMethod: 'CASH' },
  { code: 'TRANSFER', label: 'Transfer', saleMethod: 'TRANSFER' },
  { code: 'QRIS', label: 'QRIS', saleMethod: 'QRIS_STATIC' },
  { code: 'SALDO', label: 'Saldo', saleMethod: 'STORE_CREDIT' },
  { code: 'DEPOSIT', label: 'Dari uang jaminan', saleMethod: 'STORE_CREDIT' },
] as const

export type BillPaymentMethod = (typeof billPaymentMethods)[number]['code']
export type BillSaleMethod = (typeof billPaymentMethods)[number]['saleMethod']

/** What a line of a bill is for. A payment goes to the lowest `allocOrder` first, and to no line without one. */
export const billLineKinds = [
  { code: 'OPENING', label: 'Tunggakan sebelumnya', allocOrder: 0 },
  { code: 'RENT', label: 'Sewa', allocOrder: 1 },
  { code: 'ELECTRICITY', label: 'Listrik', allocOrder: 2 },
  { code: 'WATER', label: 'Air', allocOrder: 3 },
  { code: 'FEE', label: 'Biaya lain', allocOrder: 4 },
  { code: 'ADDON', label: 'Alat tambahan', allocOrder: 4 },
  { code: 'GAS_SHARE', label: 'Vivov gas bersama', allocOrder: 4 },
  { code: 'DONATION', label: 'Sumbangan', allocOrder: null },
  { code: 'COD', label: 'Talangan COD', allocOrder: 5 },
  { code: 'REPAIR', label: 'Perbaikan', allocOrder: 5 },
  { code: 'LATE_FEE', label: 'Denda telat', allocOrder: 6 },
  { code: 'DISCOUNT', label: 'Potongan', allocOrder: null },
  { code: 'CORRECTION', label: 'Koreksi', allocOrder: null },
] as const

export const lineKindLabel = (kind: string): string => labelOf(billLineKinds, kind)

export const billPaymentMethodLabel = (method: string): string => labelOf(billPaymentMethods, method)

/** What screens show as the status of a bill; only some of these are stored. */
export const billStatuses = [
  { code: 'READY', label: 'Siap kirim' },
  { code: 'CHECK', label: 'Perlu dicek' },
  { code: 'ISSUED', label: 'Terbit, belum dikirim' },
  { code: 'SENT', label: 'Terkirim' },
  { code: 'PART', label: 'Sebagian' },
  { code: 'PAID', label: 'Lunas' },
  { code: 'PREPAID', label: 'Dibayar di muka' },
  { code: 'VOID', label: 'Dibatalkan' },
] as const

export type BillStatus = (typeof billStatuses)[number]['code']

export const isPreIssueBillStatus = (status: BillStatus): boolean => status === 'READY' || status === 'CHECK'

export const isOpenBillStatus = (status: BillStatus): boolean =>
  status === 'ISSUED' || status === 'SENT' || status === 'PART'

export const billNotes = {
  meter: 'Isi angka meteran dulu',
  issue: 'Tagihan yang sudah terbit dikirim lewat WA satu per satu. Saldo titipan dipakai otomatis bila ada.',
  cashOnly: 'Uang tunai masuk Kas saya dan disetor ke bendahara.',
} as const
