import { useEffect, useRef } from 'react'
import { ask, useAction } from '../../../page/door'
import { hasOpenPages, watchOpenPages } from '../../../page/stack/stack'
import type { UpdateAction } from '../policy'

/** Offers a new version, or blocks an old one, as soon as nothing lies over the first page. */
export function useUpdatePrompt(pending: UpdateAction, isSignedIn: boolean): void {
  const block = useAction('update', 'block')
  const postpone = useAction('update', 'postpone')
  const isOpen = useRef(false)

  async function promptAppUpdateIfDue(): Promise<void> {
    const action = await ask('update', 'action', hasOpenPages())
    if (action === 'offer' && isSignedIn) await offer()
    else if (action === 'block' && !hasOpenPages()) await block()
  }

  async function offer(): Promise<void> {
    const { showUpdateOfferDialog } = await import('./update-offer')
    // A dialog that closed may have opened the next page meanwhile.
    if (isOpen.current || hasOpenPages()) return
    isOpen.current = true
    await showUpdateOfferDialog(postpone).finally(() => {
      isOpen.current = false
    })
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: the prompt depends on nothing else
  useEffect(() => {
    if (pending === 'nothing') return undefined
    promptAppUpdateIfDue()
    return watchOpenPages(() => isOpen.current || promptAppUpdateIfDue())
  }, [pending, isSignedIn])
}
