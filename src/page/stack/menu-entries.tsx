import type { ComponentType, ReactElement } from 'react'
import { type Close, push } from './stack'

/** A way into a feature, as a tile, a row or a button. `Facts` is the answer of the page on which it stands. */
export interface MenuEntry<Facts> {
  label: string
  /** What lies behind it, also as far as the facts allow. */
  detail?: string | ((facts: Facts) => string | undefined)
  icon: ReactElement
  testId: string
  Screen: ComponentType<{ close: Close<void> }>
  /** Who sees it; everybody without it. */
  isFor?: (facts: Facts) => boolean
}

/** The entries that this officer sees, each with the tap that opens its screen. */
export const offeredEntries = <Facts, Entry extends MenuEntry<Facts>>(
  entries: readonly Entry[],
  facts: Facts,
) =>
  entries
    .filter(({ isFor }) => !isFor || isFor(facts))
    .map(({ Screen, isFor, detail, ...shown }) => ({
      ...shown,
      detail: typeof detail === 'function' ? detail(facts) : detail,
      onClick: () => push<void>(close => <Screen close={close} />),
    }))
