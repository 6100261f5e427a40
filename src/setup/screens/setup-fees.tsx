import type { Answer } from '../../page/door'
import { RupiahAmountField } from '../../page/fields/amount-field'
import { CheckRow } from '../../page/fields/choice-rows'
import { Note } from '../../page/layout/text'
import { RowBlock, RowGroup } from '../../page/rows/row-group'

type FeeTemplate = Answer<'setup', 'setupForm'>['templates'][number]

/** By the code of the fee's template. */
export type FeeChoices = Readonly<Record<string, { chosen: boolean; amount: number }>>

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

interface SetupFeesProps {
  templates: readonly FeeTemplate[]
  /** Whose price is asked for: that of most members. */
  className: string
  otherClasses: string
  value: FeeChoices
  onChange: (choices: FeeChoices) => void
}

/** What the members pay. Only what is ticked asks for its amount. */
export function SetupFees({ templates, className, otherClasses, value, onChange }: SetupFeesProps) {
  const change = (code: string, part: Partial<FeeChoices[string]>) =>
    onChange({ ...value, [code]: { ...value[code], ...part } })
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
                    label={`${className} per ${cycle.every_months === 12 ? 'tahun' : 'bulan'}`}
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
      <Note>Tarif golongan lain{otherClasses} bisa diubah di Jenis vivov.</Note>
    </>
  )
}
