import CheckBoxOutlineBlankIcon from 'icon:check_box_outline_blank'
import CheckBoxIcon from 'icon:check_box-fill'
import type { ReactElement, ReactNode } from 'react'
import { useChoice } from './choice'
import styles from './choices.module.css'

export interface ChoiceOption<Value extends string = string> {
  value: Value
  label: string
}

interface ChipRowProps<Value extends string> {
  options: readonly ChoiceOption<Value>[]
  /** What is chosen here, for screen readers; most rows stand under a heading that says it to the others. */
  label?: string
  disabled?: boolean
  /** The row carries it, and each chip with "-" and its value. */
  testId?: string
}

export interface ChoiceChipRowProps<Value extends string> extends ChipRowProps<Value> {
  value: Value | null
  /** Also called for the chip that is already chosen, so that a filter can be lifted by a second tap. */
  onChange: (value: Value) => void
}

/** One choice of a few, all in sight. */
export function ChoiceChipRow<Value extends string>(props: ChoiceChipRowProps<Value>) {
  const [chosen, choose] = useChoice(props.value, props.onChange as (value: Value | null) => void)
  return (
    <ChipRow label={props.label} testId={props.testId}>
      {props.options.map(({ value, label }) => (
        <ToggleChip
          key={value}
          label={label}
          selected={value === chosen}
          onClick={() => choose(value)}
          disabled={props.disabled}
          testId={props.testId && `${props.testId}-${value}`}
        />
      ))}
    </ChipRow>
  )
}

interface ManyChoiceChipRowProps<Value extends string> extends ChipRowProps<Value> {
  value: readonly Value[]
  /** Whoever stores each tap by itself goes by `tapped`: the list also holds taps that aren't stored yet. */
  onChange: (value: Value[], tapped: Value) => void
}

/** Any number of choices; each chip carries a box to tick. */
export function ManyChoiceChipRow<Value extends string>(props: ManyChoiceChipRowProps<Value>) {
  const [chosen, choose] = useChoice(props.value, (next: readonly Value[], tapped: Value) =>
    props.onChange([...next], tapped),
  )
  const toggle = (value: Value) =>
    choose(chosen.includes(value) ? chosen.filter(other => other !== value) : [...chosen, value], value)
  return (
    <ChipRow label={props.label} testId={props.testId}>
      {props.options.map(({ value, label }) => (
        <TickChip
          key={value}
          label={label}
          selected={chosen.includes(value)}
          onClick={() => toggle(value)}
          disabled={props.disabled}
          testId={props.testId && `${props.testId}-${value}`}
        />
      ))}
    </ChipRow>
  )
}

interface FilterChipProps {
  label: string
  value: boolean
  onChange: (value: boolean) => void
  testId?: string
}

/** A single filter that is on or off: "Tampilkan yang pindah / berhenti". */
export function FilterChip({ label, value, onChange, testId }: FilterChipProps) {
  const [on, setOn] = useChoice(value, onChange)
  return <TickChip label={label} selected={on} onClick={() => setOn(!on)} testId={testId} />
}

/** The filters above a list: all chips within it stand in one line, which scrolls. */
export const ChipLine = ({ children }: { children: ReactNode }) => (
  <div ref={showChosen} className={styles.line}>
    {children}
  </div>
)

function showChosen(line: HTMLElement | null) {
  const chosen = line?.querySelector<HTMLElement>('[aria-pressed=true]')
  if (line && chosen) line.scrollLeft = chosen.offsetLeft - (line.clientWidth - chosen.offsetWidth) / 2
}

function ChipRow({ label, testId, children }: { label?: string; testId?: string; children: ReactNode }) {
  return (
    <div role="group" className={styles.chips} aria-label={label} data-testid={testId}>
      {children}
    </div>
  )
}

interface ToggleChipProps {
  label: string
  selected: boolean
  onClick: () => void
  disabled?: boolean
  icon?: ReactElement
  testId?: string
}

function TickChip(props: ToggleChipProps) {
  return <ToggleChip {...props} icon={props.selected ? <CheckBoxIcon /> : <CheckBoxOutlineBlankIcon />} />
}

function ToggleChip({ label, selected, onClick, disabled, icon, testId }: ToggleChipProps) {
  return (
    <button
      type="button"
      className={styles.chip}
      onClick={onClick}
      disabled={disabled}
      aria-pressed={selected}
      data-testid={testId}
    >
      {icon}
      {label}
    </button>
  )
}
