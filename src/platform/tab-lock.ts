const LOCK = 'lumeka-storage'
/** A page that was just closed or reloaded lets go of its lock a moment late. */
const ATTEMPTS = 10
const PAUSE_MS = 100

/**
 * Only one tab can have the storage open. Ask before starting the worker: the answer tells whether this
 * tab may. If not, show that the program is already open, and offer `takeOverStorage`.
 *
 * `onLost` is called when another tab takes over: end the worker at once, and show that this happened.
 */
export async function claimStorage(onLost: () => void): Promise<boolean> {
  if (!navigator.locks) return true // nor is there a storage, and the worker says so
  // Never by a time limit: on a slow phone the browser's answer can take seconds, and means the same then.
  for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
    if (await hold({ ifAvailable: true }, onLost)) return true
    await new Promise(resolve => setTimeout(resolve, PAUSE_MS))
  }
  return false
}

/** Takes the storage from the tab that has it. Its worker lets go of the files within some seconds. */
export async function takeOverStorage(onLost: () => void): Promise<void> {
  await hold({ steal: true }, onLost)
}

function hold(options: LockOptions, onLost: () => void): Promise<boolean> {
  return new Promise(resolve => {
    const untilLost = (lock: Lock | null) => {
      resolve(lock !== null)
      return lock && new Promise<never>(() => {})
    }
    // Where a browser refuses locks it refuses the storage too, and the worker says so.
    const lose = ({ name }: DOMException) => (name === 'AbortError' ? onLost() : resolve(true))
    navigator.locks.request(LOCK, options, untilLost).catch(lose)
  })
}
