/** Puts a database file into this browser's storage: `await importBooks('/books.db')`. */
Object.assign(globalThis, {
  importBooks: (address: string) =>
    new Promise(resolve => {
      const worker = new Worker(new URL('./import-worker.ts', import.meta.url), { type: 'module' })
      worker.onmessage = ({ data }) => {
        worker.terminate()
        resolve(data)
      }
      worker.postMessage(address)
    }),
})
