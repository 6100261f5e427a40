import { useEffect, useState } from 'react'
import { errorMessageText } from '../../../shared/errors'

/**
 * Asks once, when its screen opens. Unlike `useAnswer` it lets the screen show meanwhile and after a failure: the
 * answer may take seconds, and without a network it doesn't come.
 */
export function useLookup<Result>(lookUp: () => Promise<Result>) {
  const [outcome, setOutcome] = useState<{ result?: Result; failure?: string }>()
  function run() {
    setOutcome(undefined)
    lookUp().then(
      result => setOutcome({ result }),
      error => setOutcome({ failure: errorMessageText(error) }),
    )
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(run, [])
  return { ...outcome, isPending: outcome === undefined, retry: run }
}
