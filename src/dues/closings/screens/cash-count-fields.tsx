import SaveIcon from 'icon:save'
import { Fragment } from 'react'
import { SavingButton } from '../../../page/buttons/saving-button'
import { useAction } from '../../../page/door'
import { CountedAmountField } from '../../../page/fields/amount-field'
import { TextField } from '../../../page/fields/text-field'
import { Note, Text } from '../../../page/layout/text'
import { SectionHeader } from '../../../page/rows/section-header'
import { differenceWords, measuredAccounts } from '../../../shared/cash-count'
import { formatRupiah } from '../../../shared/money'
import type { CashCount } from '../closing-steps'
import { PublishButton } from './closing-actions'
import type { Closing } from './closing-screen'

interface CashCountFieldsProps {
  closing: Closing
  count: CashCount
  onChange: (count: CashCount) => void
}

/** What really lies on each account. The difference follows the typing without asking the books again. */
export function CashCountFields({ closing, count, onChange }: CashCountFieldsProps) {
  const { actual, reason } = count
  const save = useAction('closings', 'saveCount', { done: 'Saldo nyata disimpan' })
  const measured = measuredAccounts(closing.accountsToCount, actual)
  function setAmount(id: string, amount: number | null) {
    const { [id]: _, ...others } = actual
    onChange({ reason, actual: amount === null ? others : { ...others, [id]: amount } })
  }
  return (
    <>
      <SectionHeader title="Saldo nyata" />
      <Note>Hitung uang tunai dan lihat saldo rekening di m-banking. Kosongkan bila sama.</Note>
      {closing.accountsToCount.map(({ id, name }) => (
        <CountedAmountField
          key={id}
          label={name}
          value={actual[id] ?? null}
          onChange={amount => setAmount(id, amount)}
          testId={`close-actual-${id}`}
        />
      ))}
      {measured.map(({ id, name, sum, diff }) => (
        <Fragment key={id}>
          <Note>
            {name} menurut buku kas: {formatRupiah(sum)}
          </Note>
          {diff !== 0 && (
            <Text tone="error" strong>
              Selisih {name}: {differenceWords(diff)}
            </Text>
          )}
        </Fragment>
      ))}
      {measured.some(({ diff }) => diff !== 0) ? (
        <TextField
          label="Alasan selisih"
          hint="mis. Uang kembalian kurang"
          value={reason}
          onChange={reason => onChange({ actual, reason })}
          testId="close-reason"
        />
      ) : (
        measured.length > 0 && (
          <Text tone="success" strong>
            Selisih Rp0
          </Text>
        )
      )}
      <SavingButton
        icon={<SaveIcon />}
        busy={save.busy}
        onClick={() => save(closing.period, count)}
        testId="close-save-actual"
      >
        Simpan saldo nyata
      </SavingButton>
      {closing.otherApprover && <PublishButton closing={closing} count={count} />}
    </>
  )
}
