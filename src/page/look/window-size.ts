import { useMemo, useSyncExternalStore } from 'react'

/** Whether the window is as the query says: `useWindowIs('(min-width: 720px)')`. */
export function useWindowIs(query: string): boolean {
  const { watch, matches } = useMemo(() => {
    const list = matchMedia(query)
    return {
      watch(changed: () => void) {
        list.addEventListener('change', changed)
        return () => list.removeEventListener('change', changed)
      },
      matches: () => list.matches,
    }
  }, [query])
  return useSyncExternalStore(watch, matches)
}

/** Whether there is room for a list and its detail side by side. */
export const useIsWideLayout = () => useWindowIs('(min-width: 840px)')
