import { useOptimistic, useTransition } from 'react'
import { useOnItsWay } from '../stack/layer-place'

/**
 * Shows a choice at the tap, while the screen goes on standing until the answers to the new choice are there. What the
 * screen would save until then is the old one.
 */
export function useChoice<T, Details extends unknown[] = []>(
  value: T,
  onChange: (value: T, ...details: Details) => void,
): [T, (value: T, ...details: Details) => void] {
  const [shown, show] = useOptimistic(value)
  const [isOnItsWay, startTransition] = useTransition()
  useOnItsWay(isOnItsWay)
  const choose = (next: T, ...details: Details) =>
    startTransition(() => {
      show(next)
      onChange(next, ...details)
    })
  return [shown, choose]
}
