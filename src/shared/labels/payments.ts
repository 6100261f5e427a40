/** How a sale can be paid, in the order in which lists show it. */
export const paymentMethods = [
  { code: 'CASH', label: 'Tunai' },
  { code: 'TRANSFER', label: 'Transfer' },
  { code: 'CARD', label: 'Kartu / EDC' },
  { code: 'QRIS_STATIC', label: 'QRIS (statis)' },
  { code: 'EWALLET', label: 'E-wallet' },
  { code: 'STORE_CREDIT', label: 'Saldo pelanggan' },
  { code: 'OTHER', label: 'Lainnya' },
  { code: 'QRIS_DYNAMIC', label: 'QRIS dinamis' },
  { code: 'GIFT_CARD', label: 'Gift card' },
] as const

export type PaymentMethod = (typeof paymentMethods)[number]['code']
