import { startTransition, useOptimistic } from 'react'

/**
 * Shows a choice at the tap, while the screen goes on standing until the answers to the new choice are there.
 */
export function useChoice<T, Details extends unknown[] = []>(
  value: T,
  onChange: (value: T, ...details: Details) => void,
): [T, (value: T, ...details: Details) => void] {
  const [shown, show] = useOptimistic(value)
  const choose = (next: T, ...details: Details) =>
    startTransition(() => {
      show(next)
      onChange(next, ...details)
    })
  return [shown, choose]
}
