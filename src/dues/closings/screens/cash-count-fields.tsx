/*
 * Draws the form in which an officer enters what each account really holds, and shows beside it
 * how that differs from the books. What was typed belongs to the parent: the fields lay it over
 * the saved count, hand a whole new TypedCount up through onChange and get it back as a prop.
 * Every counted account goes through readAccount, and Reading shows the outcome. Saving and
 * publishing both send the typed part, with onSaved as the step that follows.
 */
import SaveIcon from 'icon:save'
import { CauseOfDifference } from '../../../cash/screens/difference-cause'
import { SavingButton } from '../../../page/buttons/saving-button'
import { useAction } from '../../../page/door'
import { CountedAmountField } from '../../../page/fields/amount-field'
import { TextField } from '../../../page/fields/text-field'
import { Note, Text } from '../../../page/layout/text'
import { SectionHeader } from '../../../page/rows/section-header'
import {
  type AccountToCount,
  type DifferenceCause,
  differenceWords,
  readAccount,
  typedOver,
} from '../../../shared/cash-count'
import { formatShortIndonesianDate } from '../../../shared/dates'
import { formatRupiah } from '../../../shared/money'
import type { TypedCount } from '../closing-steps'
import { PublishButton } from './closing-actions'
import type { Closing } from './closing-screen'

interface CashCountFieldsProps {
  closing: Closing
  /**
   * Holds what was entered since the last save, not the merged count; the parent empties it in
   * onSaved.
   */
  typed: TypedCount
  onChange: (typed: TypedCount) => void
  onSaved: () => void
}

/** What really lies on each account. The difference follows the typing without asking the books again. */
export function CashCountFields({ closing, typed, onChange, onSaved }: CashCountFieldsProps) {
  const { causes = {}, replaced = {} } = typed
  const { count: saved } = closing
  const actual = typedOver(saved.actual, typed.actual)
  const save = useAction('closings', 'saveCount', { done: 'Saldo nyata disimpan', then: onSaved })
  // An account without an amount gets no reading, so it neither asks for a cause nor counts
  // towards the "Selisih Rp0" below.
  const readings = closing.accountsToCount
    .filter(({ id }) => actual[id] !== undefined)
    .map(account => {
      const { id } = account
      return { account, ...readAccount(account, actual[id], causes[id], replaced[id]) }
    })
  // An emptied field has two meanings. Without a saved amount the account drops out of the typed
  // count, as if never touched; with one, null stays in it, so that the emptying itself is sent on
  // save.
  function setAmount({ id, saved: before }: AccountToCount, amount: number | null) {
    const { [id]: _, ...others } = typed.actual
    const isUntouched = amount === null && saved.actual[id] === undefined
    // A new amount voids the cause chosen for the old one, which explained another difference. The
    // time of the saved count goes along under replaced, and is undefined where the account had
    // none.
    onChange({
      ...typed,
      actual: isUntouched ? others : { ...others, [id]: amount },
      causes: { ...causes, [id]: undefined },
      replaced: { ...replaced, [id]: before?.at },
    })
  }
  /** It explains this amount, whatever is counted elsewhere. */
  const setCause = (id: string, cause: DifferenceCause) =>
    onChange({
      ...typed,
      actual: { ...typed.actual, [id]: actual[id] },
      causes: { ...causes, [id]: cause },
    })
  // A difference can be undefined as well as 0. Undefined asks for no reason, but it also holds
  // back "Selisih Rp0", which needs exactly 0 on every counted account. The reason falls back on
  // the saved one only while none was typed, so an emptied field stays empty.
  return (
    <>
      <SectionHeader title="Saldo nyata" />
      <Note>Hitung uang tunai dan lihat saldo rekening di m-banking. Kosongkan bila sama.</Note>
      {closing.accountsToCount.map(account => (
        <CountedAmountField
          key={account.id}
          label={account.name}
          value={actual[account.id] ?? null}
          onChange={amount => setAmount(account, amount)}
          testId={`close-actual-${account.id}`}
        />
      ))}
      {readings.map(({ account, ...reading }) => (
        <Reading
          key={account.id}
          account={account}
          reading={reading}
          onChange={cause => setCause(account.id, cause)}
        />
      ))}
      {readings.some(({ difference }) => difference) && (
        <TextField
          label="Alasan selisih"
          hint="mis. Uang kembalian kurang"
          value={typed.reason ?? saved.reason}
          onChange={reason => onChange({ ...typed, reason })}
          testId="close-reason"
        />
      )}
      {readings.length > 0 && readings.every(({ difference }) => difference === 0) && (
        <Text tone="success" strong>
          Selisih Rp0
        </Text>
      )}
      <SavingButton
        icon={<SaveIcon />}
        busy={save.busy}
        onClick={() => save(closing.period, typed)}
        testId="close-save-actual"
      >
        Simpan saldo nyata
      </SavingButton>
      {closing.otherApprover && <PublishButton closing={closing} typed={typed} onSaved={onSaved} />}
    </>
  )
}

interface ReadingProps {
  account: AccountToCount
  reading: ReturnType<typeof readAccount>
  onChange: (cause: DifferenceCause) => void
}

/** What the books say to a count. */
function Reading({ account, reading, onChange }: ReadingProps) {
  const { name } = account
  const { sum, gap, options, difference = 0, at } = reading
  // A reading with a time is compared with the books as the saved count found them, any other with
  // the books of the account itself. The collectors' part is named only if the reading's sum is
  // that booked sum: with 650,000 booked and a reading of 700,000, carried becomes 0 and its words
  // are left out.
  const { booked } = (at && account.saved) || account
  // The report above names both together.
  const carried = sum === booked.sum ? (booked.carried ?? 0) : 0
  // With several possible causes the officer first sees the plain gap, then the choice, and the
  // resulting difference last, since it depends on the choice. With one or none, the result takes
  // the place of the gap.
  const hasChoice = options.length > 1
  const result = difference !== 0 && (
    <Text tone="error" strong>
      Selisih {name}: {differenceWords(difference)}
    </Text>
  )
  return (
    <>
      <Note>
        {name} menurut buku kas {at ? formatShortIndonesianDate(at) : 'hari ini'}: {formatRupiah(sum)}
        {carried > 0 && `, dan ${formatRupiah(carried)} di penagih`}
      </Note>
      {hasChoice ? <Text strong>Hitungan ini {differenceWords(gap)} dari buku kas</Text> : result}
      <CauseOfDifference reading={reading} onChange={onChange} />
      {hasChoice && result}
    </>
  )
}
