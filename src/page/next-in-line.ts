import { useState } from 'react'

/**
 * Who is written to next. Whoever has no phone number, and for whom the person chose no chat either, holds nobody up:
 * the others come first.
 */
export function useNextInLine<Item>(
  waiting: readonly Item[],
  keyOf: (item: Item) => string,
): [next: Item | undefined, letOthersPass: (item: Item) => void] {
  const [passed, setPassed] = useState<readonly string[]>([])
  const passedAt = (item: Item) => passed.lastIndexOf(keyOf(item))
  const next = waiting.reduce<Item | undefined>(
    (first, item) => (first === undefined || passedAt(item) < passedAt(first) ? item : first),
    undefined,
  )
  return [next, item => setPassed([...passed, keyOf(item)])]
}
