import SaveIcon from 'icon:save'
import { CauseOfDifference } from '../../../cash/screens/difference-cause'
import { SavingButton } from '../../../page/buttons/saving-button'
import { useAction } from '../../../page/door'
import { CountedAmountField } from '../../../page/fields/amount-field'
import { TextField } from '../../../page/fields/text-field'
import { Note, Text } from '../../../page/layout/text'
import { SectionHeader } from '../../../page/rows/section-header'
import { type DifferenceCause, differenceOf, differenceWords, readAccount } from '../../../shared/cash-count'
import { formatRupiah } from '../../../shared/money'
import type { CashCount } from '../cash-counts'
import { PublishButton } from './closing-actions'
import type { Closing } from './closing-screen'

interface CashCountFieldsProps {
  closing: Closing
  count: CashCount
  onChange: (count: CashCount) => void
}

/** What really lies on each account. The difference follows the typing without asking the books again. */
export function CashCountFields({ closing, count, onChange }: CashCountFieldsProps) {
  const { actual, reason, causes = {} } = count
  const save = useAction('closings', 'saveCount', { done: 'Saldo nyata disimpan' })
  const readings = closing.accountsToCount
    .filter(({ id }) => actual[id] !== undefined)
    .map(account => ({ account, ...readAccount(account, actual[account.id], causes[account.id]) }))
  const differences = readings.map(differenceOf)
  function setAmount(id: string, amount: number | null) {
    const { [id]: _, ...others } = actual
    const { [id]: __, ...otherCauses } = causes
    onChange({
      reason,
      causes: otherCauses,
      actual: amount === null ? others : { ...others, [id]: amount },
    })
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
      {readings.map(({ account, ...reading }) => (
        <Reading
          key={account.id}
          name={account.name}
          reading={reading}
          onChange={cause => onChange({ ...count, causes: { ...causes, [account.id]: cause } })}
        />
      ))}
      {differences.some(difference => difference) && (
        <TextField
          label="Alasan selisih"
          hint="mis. Uang kembalian kurang"
          value={reason}
          onChange={reason => onChange({ ...count, reason })}
          testId="close-reason"
        />
      )}
      {differences.length > 0 && differences.every(difference => difference === 0) && (
        <Text tone="success" strong>
          Selisih Rp0
        </Text>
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

interface ReadingProps {
  name: string
  reading: ReturnType<typeof readAccount>
  onChange: (cause: DifferenceCause) => void
}

/** What the books say to a count. */
function Reading({ name, reading, onChange }: ReadingProps) {
  const { sum, gap, options, day = 'hari ini' } = reading
  const difference = differenceOf(reading)
  return (
    <>
      <Note>
        {name} menurut buku kas {day}: {formatRupiah(sum)}
      </Note>
      {options.length > 1 && <Text strong>Hitungan {differenceWords(gap)}</Text>}
      <CauseOfDifference reading={reading} onChange={onChange} />
      {difference !== undefined && difference !== 0 && (
        <Text tone="error" strong>
          Selisih {name}: {differenceWords(difference)}
        </Text>
      )}
    </>
  )
}
