import { ChoiceChipRow, type ChoiceChipRowProps, type ChoiceOption } from '../../../page/fields/choice-chips'
import { Text } from '../../../page/layout/text'
import { SaveHint } from '../../../page/rows/notice-card'
import { SectionHeader } from '../../../page/rows/section-header'
import { formatRupiah } from '../../../shared/money'

/** A heading that asks, and chips that answer. */
export const ChoiceSection = <Value extends string>({
  title,
  ...chips
}: Omit<ChoiceChipRowProps<Value>, 'label'> & { title: string }) => (
  <>
    <SectionHeader title={title} />
    <ChoiceChipRow {...chips} label={title} />
  </>
)

interface MoneyPlace {
  id: string
  name: string
}

interface FilledPlace extends MoneyPlace {
  balance: number
}

/** What was chosen, as long as it is still offered. Where only one is left, nobody needs to tap it. */
export function choiceAmong<Value extends string>(
  options: readonly ChoiceOption<Value>[],
  chosen: Value | null,
): Value | null {
  if (options.length === 1) return options[0].value
  return options.some(({ value }) => value === chosen) ? chosen : null
}

/** Funds or accounts as chips; without the one that was chosen for the other side. */
export const placeOptions = (places: readonly MoneyPlace[], leftOut?: string | null) =>
  places.filter(({ id }) => id !== leftOut).map(({ id, name }) => ({ value: id, label: name }))

interface GivingPlaceProps extends Omit<ChoiceChipRowProps<string>, 'label' | 'options'> {
  title: string
  places: readonly FilledPlace[]
  balanceTestId: string
}

/** Asks which account or fund gives the money, and says what the chosen one holds. */
export const GivingPlace = ({ places, balanceTestId, ...choice }: GivingPlaceProps) => {
  const chosen = places.find(({ id }) => id === choice.value)
  return (
    <>
      <ChoiceSection {...choice} options={placeOptions(places)} />
      {chosen && <Text testId={balanceTestId}>Saldo {formatRupiah(chosen.balance)}</Text>}
    </>
  )
}

interface AccountShortageProps {
  account?: FilledPlace
  amount: number
  advice?: string
}

/** It is recorded all the same: the money went out, and what came in may not be written down yet. */
export const AccountShortage = ({ account, amount, advice }: AccountShortageProps) =>
  account &&
  amount > account.balance && (
    <SaveHint testId="account-short">
      Saldo {account.name} tidak cukup: jadi minus {formatRupiah(amount - account.balance)}. {advice}
    </SaveHint>
  )
