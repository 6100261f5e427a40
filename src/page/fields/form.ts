import { useEffect, useState } from 'react'
import { AppError } from '../../shared/errors'

/**
 * What a person types into a form: `{...field('name')}` gives a field its value and stores what it becomes. The
 * fields carry `testId` with "-" and their name. As the `failed` of the form's action, `takeFaults` shows beside each
 * field what the service found wrong with it (the `data` of its refusal), and brings the first of them into view.
 */
export function useForm<Form extends object>(initial: Form | (() => Form), testId: string) {
  const [form, setForm] = useState(initial)
  const [faults, setFaults] = useState<{ [Name in keyof Form]?: string }>({})
  const [refusals, setRefusals] = useState(0)

  useEffect(() => {
    if (refusals > 0) document.querySelector<HTMLElement>('[aria-invalid=true]:not([inert] *)')?.focus()
  }, [refusals])

  // On what is there by then: an answer takes a moment, in which the person may type on.
  const change = (changes: Partial<Form>) => setForm(now => ({ ...now, ...changes }))
  return {
    form,
    change,
    field: <Name extends keyof Form & string>(name: Name) => ({
      value: form[name],
      onChange: (value: Form[Name]) => {
        change({ [name]: value } as unknown as Partial<Form>)
        setFaults(now => ({ ...now, [name]: undefined }))
      },
      error: faults[name],
      testId: `${testId}-${name}`,
    }),
    takeFaults(error: unknown): boolean {
      if (!(error instanceof AppError) || typeof error.data !== 'object' || !error.data) return false
      setFaults(error.data)
      setRefusals(refusals + 1)
      return true
    },
  }
}
