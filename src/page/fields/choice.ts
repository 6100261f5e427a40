import { startTransition, useOptimistic } from 'react'

/**
 * Shows a choice at the tap, while the screen goes on standing until the answers to the new choice are there.
 */
export function useChoice<T>(value: T, onChange: (value: T) => void): [T, (value: T) => void] {
  const [shown, show] = useOptimistic(value)
  const choose = (next: T) =>
    startTransition(() => {
      show(next)
      onChange(next)
    })
  return [shown, choose]
}
