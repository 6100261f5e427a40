import { useState } from 'react'
import { AppError } from '../../shared/errors'
import { useUnsaved } from '../stack/layer-place'

/**
 * What a person types into a form: `{...field('name')}` gives a field its value and stores what it becomes. The
 * fields carry `testId` with "-" and their name. As the `failed` of the form's action, `takeFaults` shows beside each
 * field what the service found wrong with it (the `data` of its refusal). `Other` names faults that belong to no single
 * field.
 */
export function useForm<Form extends object, Other extends string = never>(
  initial: Form | (() => Form),
  testId: string,
) {
  const [form, setForm] = useState(initial)
  const [faults, setFaults] = useState<{ [Name in keyof Form | Other]?: string }>({})
  const noteChange = useUnsaved<Form>(holdsTheSame) // also of what is picked; each field tells what is typed

  /** On what is there by then: an answer takes a moment, in which the person may type on. The faults that it mends go. */
  function change(changes: Partial<Form>, mends?: readonly (keyof Form | Other)[] | 'all') {
    setForm(now => ({ ...now, ...changes }))
    noteChange(form, { ...form, ...changes })
    if (mends === 'all') setFaults({})
    else for (const name of mends ?? []) setFaults(now => ({ ...now, [name]: undefined }))
  }
  return {
    form,
    faults,
    change,
    field: <Name extends keyof Form & string>(name: Name) => ({
      value: form[name],
      onChange: (value: Form[Name]) => change({ [name]: value } as unknown as Partial<Form>, [name]),
      error: faults[name],
      testId: `${testId}-${name}`,
    }),
    takeFaults(error: unknown): boolean {
      if (!(error instanceof AppError) || typeof error.data !== 'object' || !error.data) return false
      setFaults(error.data)
      return true
    },
  }
}

const holdsTheSame = <Form extends object>(one: Form, other: Form) =>
  Object.entries(one).every(([name, value]) => Object.is(value, other[name as keyof Form]))
