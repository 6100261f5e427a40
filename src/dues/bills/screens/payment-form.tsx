import SaveIcon from '@mui/icons-material/Save'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import type { BillPaymentResult } from '../../../billing/receive-payment'
import { guardMoneyInShift } from '../../../cash/screens/money-in-guard'
import { type Answer, useAction } from '../../../page/door'
import { useOneAtATime } from '../../../page/feedback'
import { RupiahAmountField } from '../../../page/fields/amount-field'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { showInfoSnackbar, useUndoBar } from '../../../page/messages/messages'
import { tabularFigures } from '../../../page/theme'
import { formatRupiah } from '../../../shared/money'
import type { MonthsAheadQuote } from '../answers/payment-form'
import { MonthsAhead, OpenBills, PaymentMethod } from './payment-fields'

interface PaymentFormProps {
  form: Answer<'bills', 'paymentForm'>
  /** Ticked alone at first; otherwise all are. */
  invoiceId?: string
  chooseOther?: () => void
  onPaid: (results: BillPaymentResult[]) => void
}

/**
 * Everything is filled in already for the payer who hands over what is owed, in cash: the one tap left is the
 * one that saves.
 */
export function PaymentForm({ form, invoiceId, chooseOther, onPaid }: PaymentFormProps) {
  const { memberId, payer, payerWord, bills, methods, monthsAhead } = form
  const [key] = useState(() => crypto.randomUUID()) // the same for every try: money is recorded once
  const [ticked, setTicked] = useState(() => (invoiceId ? [invoiceId] : bills.map(({ id }) => id)))
  const [months, setMonths] = useState(0)
  const [typedAmount, setTypedAmount] = useState<number>()
  const [method, setMethod] = useState(methods[0])
  const holdBack = useUndoBar()
  const pay = useAction('bills', 'pay', { then: onPaid })

  const chosen = bills.filter(({ id }) => ticked.includes(id))
  const ahead = monthsAhead.find(quote => quote.months === months)
  const total = chosen.reduce((sum, { rest }) => sum + rest, ahead?.total ?? 0)
  const amount = typedAmount ?? total

  const tick = (id: string, isTicked: boolean) => {
    setTicked(isTicked ? [...ticked, id] : ticked.filter(other => other !== id))
    setTypedAmount(undefined)
  }
  const chooseAhead = (quote?: MonthsAheadQuote) => {
    setMonths(quote?.months ?? 0)
    setTypedAmount(undefined)
  }
  const save = useOneAtATime(async () => {
    if (amount <= 0 || (chosen.length === 0 && months === 0))
      return showInfoSnackbar('Pilih tagihan dan isi jumlah')
    if (!(await guardMoneyInShift())) return
    const end = await holdBack(`Menyimpan ${formatRupiah(amount)}…`, 'pay-undo')
    // Also for whoever left the page meanwhile: the money in hand isn't in the books.
    if (end !== 'elapsed') return showInfoSnackbar('Dibatalkan, belum ada yang disimpan')
    const invoiceIds = chosen.map(({ id }) => id)
    await pay({ memberId, invoiceIds, monthsAhead: months, amount, method, key })
  })

  return (
    <PageFrame
      title="Terima pembayaran"
      testId="pay-form"
      bottom={
        <>
          <Typography sx={tabularFigures}>Dipilih: {formatRupiah(total)}</Typography>
          <MainAction
            icon={<SaveIcon />}
            onClick={() => save()}
            disabled={save.busy || (bills.length === 0 && months === 0)}
            testId="pay-save"
          >
            {save.busy ? 'Menyimpan…' : 'Simpan & kirim kuitansi'}
          </MainAction>
        </>
      }
    >
      <Box inert={save.busy} sx={{ display: 'flex', flexDirection: 'column', gap: 2 }}>
        <Typography variant="subtitle1" component="h2" sx={{ overflowWrap: 'anywhere' }}>
          {payer}
        </Typography>
        {bills.length > 0 ? (
          <OpenBills bills={bills} ticked={ticked} onTick={tick} />
        ) : (
          <Typography>
            {monthsAhead.length > 0
              ? 'Semua tagihan sudah lunas. Bisa bayar di muka di bawah.'
              : 'Tagihan ini sudah lunas.'}
          </Typography>
        )}
        <RupiahAmountField
          label="Jumlah diterima"
          help="Boleh sebagian. Lebih dari tagihan jadi saldo."
          value={amount}
          onChange={setTypedAmount}
          testId="pay-amount"
        />
        <PaymentMethod methods={methods} value={method} onChange={setMethod} />
        {monthsAhead.length > 0 && <MonthsAhead quotes={monthsAhead} value={ahead} onChange={chooseAhead} />}
        {chooseOther && (
          <Button variant="outlined" onClick={chooseOther}>
            Pilih {payerWord.toLowerCase()} lain
          </Button>
        )}
      </Box>
    </PageFrame>
  )
}
