import { useEffect, useRef, useState } from 'react'
import { AppError } from '../../shared/errors'

/**
 * What a service finds wrong with a form, field by field: the `data` of its refusal. The first field that it
 * names comes into view. Give `form` to the element around the fields and `take` to the action's `failed`.
 */
export function useFormFaults<Faults extends object>() {
  const form = useRef<HTMLFormElement>(null)
  const [faults, setFaults] = useState<Partial<Faults>>({})

  useEffect(() => {
    if (Object.keys(faults).length > 0) form.current?.querySelector<HTMLElement>('[aria-invalid=true]')?.focus()
  }, [faults])

  function take(error: unknown): boolean {
    if (!(error instanceof AppError) || typeof error.data !== 'object' || !error.data) return false
    setFaults(error.data as Faults)
    return true
  }
  return { form, faults, take }
}
