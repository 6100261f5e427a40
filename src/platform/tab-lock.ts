const LOCK = 'lumeka-storage'
/** A page that was just closed or reloaded lets go of its lock a moment late. */
const PATIENCE_MS = 1000

/**
 * Only one tab can have the storage open. Ask before starting the worker: the answer tells whether this
 * tab may. If not, show that the program is already open, and offer `takeOverStorage`.
 *
 * `onLost` is called when another tab takes over: end the worker at once, and show that this happened.
 */
export async function claimStorage(onLost: () => void): Promise<boolean> {
  // Where a browser has no locks it has no storage either, and the worker says so.
  if (!navigator.locks) return true
  return hold({ signal: AbortSignal.timeout(PATIENCE_MS) }, onLost)
}

/** Takes the storage from the tab that has it. Its worker lets go of the files within some seconds. */
export async function takeOverStorage(onLost: () => void): Promise<void> {
  await hold({ steal: true }, onLost)
}

function hold(options: LockOptions, onLost: () => void): Promise<boolean> {
  return new Promise(resolve => {
    let held = false
    const untilLost = () => {
      held = true
      resolve(true)
      return new Promise<never>(() => {})
    }
    navigator.locks.request(LOCK, options, untilLost).catch(() => (held ? onLost() : resolve(false)))
  })
}
