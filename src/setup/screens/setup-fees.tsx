/*
 * Lets the user tick fees from templates and enter what one class of members pays for them.
 * firstFeeChoices makes the starting choices, SetupFees edits them through onChange, and
 * chosenFees turns them into fees with a price per class. Choices are looked up by template code
 * without a check, so they must hold an entry for each template that is passed with them. Both
 * helpers need the same classCode, because the amount belongs to that class.
 */
import type { Answer } from '../../page/door'
import { RupiahAmountField } from '../../page/fields/amount-field'
import { CheckRow } from '../../page/fields/choice-rows'
import { Note } from '../../page/layout/text'
import { RowBlock, RowGroup } from '../../page/rows/row-group'
import { monthNames } from '../../shared/dates'
import { groupedBy } from '../../shared/grouped'
import { formatRupiah } from '../../shared/money'
import { totalOf } from '../../shared/numbers'
import { lowerFirst } from '../../shared/text'

/**
 * Derived from the answer to setupForm, so these types change along with it.
 */
type SetupForm = Answer<'setup', 'setupForm'>
type FeeTemplate = SetupForm['templates'][number]

/** By the code of the fee's template. */
export type FeeChoices = Readonly<Record<string, { chosen: boolean; amount: number }>>

/**
 * Makes an entry for unticked templates too, since later lookups rely on one being there. A
 * template without a price for the class starts at 0.
 */
export const firstFeeChoices = (templates: readonly FeeTemplate[], classCode: string): FeeChoices =>
  Object.fromEntries(
    templates.map(({ code, isProposed, prices }) => [
      code,
      { chosen: isProposed, amount: prices[classCode] ?? 0 },
    ]),
  )

/** With the template's prices for all classes but the one that was asked for. */
export const chosenFees = (templates: readonly FeeTemplate[], classCode: string, choices: FeeChoices) =>
  templates
    .filter(({ code }) => choices[code].chosen)
    .map(({ code, prices }) => ({ code, prices: { ...prices, [classCode]: choices[code].amount } }))

/** "per bulan", "tiap Januari" */
const howOften = ({ months }: FeeTemplate['cycle']): string =>
  months ? `tiap ${months.map(month => monthNames[month - 1]).join(', ')}` : 'per bulan'

/** "rumah kosong Rp50.000, ruko Rp110.000": what the other classes pay for the chosen fees. */
function tellOtherPrices(chosen: readonly FeeTemplate[], classes: SetupForm['otherClasses']): string {
  // Fees are grouped by how often they are due, because a monthly amount and one for January can't
  // be added up. Fees of 50.000 and 10.000 per month and one of 100.000 in January read "Rp60.000
  // per bulan dan Rp100.000 tiap Januari".
  const turns = [...groupedBy(chosen, ({ cycle }) => howOften(cycle))]
  const priceOf = (code: string) =>
    turns
      .map(([turn, fees]) => {
        // A fee that has no price for this class counts as 0 in the sum.
        const price = formatRupiah(totalOf(fees.map(({ prices }) => prices[code] ?? 0)))
        // How often is told only when there are several groups to keep apart.
        return turns.length > 1 ? `${price} ${turn}` : price
      })
      .join(' dan ')
  return classes.map(({ code, name }) => `${lowerFirst(name)} ${priceOf(code)}`).join(', ')
}

interface SetupFeesProps {
  templates: readonly FeeTemplate[]
  /** Whose price is asked for: that of most members. */
  className: string
  otherClasses: SetupForm['otherClasses']
  value: FeeChoices
  onChange: (choices: FeeChoices) => void
}

/** What the members pay. Only what is ticked asks for its amount. */
export function SetupFees({ templates, className, otherClasses, value, onChange }: SetupFeesProps) {
  // Merges into the entry of one code. Unticking therefore keeps the amount, and ticking again
  // brings it back.
  const change = (code: string, part: Partial<FeeChoices[string]>) =>
    onChange({ ...value, [code]: { ...value[code], ...part } })
  // Follows the ticks at each render. The note below takes its prices from these templates, not
  // from the amounts typed above.
  const chosen = templates.filter(({ code }) => value[code].chosen)
  return (
    <>
      {templates.length > 0 && (
        <RowGroup>
          {templates.map(({ code, label, purpose, cycle }) => (
            <div key={code}>
              <CheckRow
                label={label}
                detail={purpose}
                value={value[code].chosen}
                onChange={chosen => change(code, { chosen })}
                testId={`setup-fee-${code}`}
              />
              {value[code].chosen && (
                <RowBlock>
                  <RupiahAmountField
                    label={`${className} ${howOften(cycle)}`}
                    value={value[code].amount}
                    onChange={amount => change(code, { amount })}
                    testId={`setup-amount-${code}`}
                  />
                </RowBlock>
              )}
            </div>
          ))}
        </RowGroup>
      )}
      {chosen.length > 0 && otherClasses.length > 0 && (
        <Note testId="setup-other-prices">
          Tarif golongan lain ({tellOtherPrices(chosen, otherClasses)}) bisa diubah di Jenis vivov.
        </Note>
      )}
    </>
  )
}
