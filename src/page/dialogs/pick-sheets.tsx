/*
 * Opens a searchable list of options as a sheet in its own stack layer and gives what was chosen
 * to that layer's close function. Picking one closes at the first tap on a row, while ticking
 * gathers values in state until the main button is tapped. Both build on one search sheet, which
 * filters the options and leaves the look and the tap of a row to a function passed as its child.
 */
import { type ReactNode, useDeferredValue, useState } from 'react'
import { textSearch } from '../../shared/text'
import { CheckRow } from '../fields/choice-rows'
import { SearchField } from '../fields/search-field'
import { MainAction } from '../frame/bottom-areas'
import { EmptyStateText } from '../rows/empty-state'
import { ListRow } from '../rows/list-row'
import { LongList } from '../rows/long-list'
import { type Close, push } from '../stack/stack'
import { SheetFrame } from './sheet-frame'

/**
 * The value must be unique within one list: it is the row's key, tells which rows are ticked and
 * ends the row's test id.
 */
export interface PickOption {
  value: string
  label: string
  detail?: string
  disabled?: boolean
}

interface PickProps {
  title: string
  options: readonly PickOption[]
  /** Stands in the search field: "Cari nomor rumah atau nama". */
  searchLabel: string
  /** The search field carries it with "-search", each row with "-" and its value. */
  testId?: string
}

interface TickProps extends PickProps {
  confirmLabel: string
  ticked?: readonly string[]
  /** No more than this many can be ticked. */
  max?: number
}

/** One choice out of many, found by search; none when the sheet was left. */
export const pickFromList = (props: PickProps) =>
  push<string>(close => (
    <SearchSheet {...props} onClose={close}>
      {({ value, label, ...option }) => (
        <ListRow
          title={label}
          {...option}
          trailing={null}
          onClick={() => close(value)}
          testId={props.testId && `${props.testId}-${value}`}
        />
      )}
    </SearchSheet>
  ))

/** Any number out of many, in the order in which they were ticked; none when the sheet was left. */
export const tickFromList = (props: TickProps) =>
  push<string[]>(close => <TickSheet {...props} close={close} />)

function TickSheet({
  confirmLabel,
  ticked = [],
  max = Infinity,
  close,
  ...pick
}: TickProps & { close: Close<string[]> }) {
  // `ticked` counts only as the starting state. More entries than `max` aren't cut off, they can
  // just be unticked.
  const [chosen, setChosen] = useState(ticked)
  // A new tick goes to the end, so unticking A in [A, B] and ticking it again gives [B, A].
  const toggle = (value: string, on: boolean) =>
    setChosen(on ? [...chosen, value] : chosen.filter(other => other !== value))
  // What is ticked lives outside the search, so rows that a search hides stay ticked and stay in
  // the count on the button. Confirming with nothing ticked gives an empty array, which differs
  // from leaving.
  return (
    <SearchSheet
      {...pick}
      onClose={close}
      bottom={
        <MainAction onClick={() => close([...chosen])} testId={pick.testId && `${pick.testId}-ok`}>
          {confirmLabel} ({chosen.length})
        </MainAction>
      }
    >
      {({ value, ...option }) => {
        const isTicked = chosen.includes(value)
        // `disabled` must follow the spread to add the limit to the option's own lock: with `max`
        // 2 and two ticked, a third row is locked, but the limit doesn't keep the two from being
        // unticked.
        return (
          <CheckRow
            {...option}
            value={isTicked}
            onChange={on => toggle(value, on)}
            disabled={option.disabled || (!isTicked && chosen.length >= max)}
            testId={pick.testId && `${pick.testId}-${value}`}
          />
        )
      }}
    </SearchSheet>
  )
}

interface SearchSheetProps extends PickProps {
  onClose: () => void
  bottom?: ReactNode
  children: (option: PickOption) => ReactNode
}

function SearchSheet({ title, options, searchLabel, testId, onClose, bottom, children }: SearchSheetProps) {
  const [search, setSearch] = useState('')
  // The field shows each letter at once, while the list may follow a moment later, so that
  // filtering a long one doesn't hold up typing.
  const isFound = textSearch(useDeferredValue(search))
  // Without the empty default, options that have no detail would be found by the word "undefined".
  const found = options.filter(({ label, detail = '' }) => isFound(`${label} ${detail}`))
  return (
    <SheetFrame
      title={title}
      tall
      onClose={onClose}
      bottom={bottom}
      testId={testId}
      top={
        <SearchField
          label={searchLabel}
          value={search}
          onChange={setSearch}
          testId={testId && `${testId}-search`}
        />
      }
    >
      {found.length > 0 ? (
        <LongList items={found} keyOf={option => option.value} row={children} label={title} />
      ) : (
        <EmptyStateText text="Tidak ada yang cocok" />
      )}
    </SheetFrame>
  )
}
