import { useEffect, useState } from 'react'
import { AppError } from '../../shared/errors'

/**
 * What a service finds wrong with a form, field by field: the `data` of its refusal. Give `take` to the action's
 * `failed`, and `faults` to the fields as their errors; the first of them comes into view.
 */
export function useFormFaults<Faults extends object>() {
  const [faults, setFaults] = useState<Partial<Faults>>({})
  const [refusals, setRefusals] = useState(0)

  useEffect(() => {
    if (refusals > 0) document.querySelector<HTMLElement>('[aria-invalid=true]:not([inert] *)')?.focus()
  }, [refusals])

  return {
    faults,
    take(error: unknown): boolean {
      if (!(error instanceof AppError) || typeof error.data !== 'object' || !error.data) return false
      setFaults(error.data)
      setRefusals(refusals + 1)
      return true
    },
    /** What was said of a field is over once the person changes it. */
    forget: (field: keyof Faults) => setFaults({ ...faults, [field]: undefined }),
  }
}
