/** Whether the sale hooks may take stock for what is sold. */
export let stockHooksEnabled = true

export function withoutStockHooks<R>(work: () => R): R {
  const before = stockHooksEnabled
  stockHooksEnabled = false
  try {
    return work()
  } finally {
    stockHooksEnabled = before
  }
}
