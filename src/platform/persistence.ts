/**
 * Asks the browser never to clear this program's data by itself. Call it from the page, when there is
 * something to lose: browsers judge by use, and some ask the person.
 */
export async function askForPersistence(): Promise<boolean> {
  const { storage } = navigator
  if (!storage?.persist) return false
  return (await storage.persisted()) || storage.persist()
}

/** What became of that wish. The worker may ask this too. */
export const isStoragePersistent = async (): Promise<boolean> =>
  (await navigator.storage?.persisted?.()) ?? false
