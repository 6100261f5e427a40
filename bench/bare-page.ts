/*
 * The least that a page can do: a tap, one question to SQLite, fifty lines of text. The time it takes is the yardstick
 * for the program's own pages on this machine. It also puts the books into the browser: `await importBooks(address)`.
 */
const worker = new Worker(new URL('./bare-worker.ts', import.meta.url), { type: 'module' })
let lastId = 0

const ask = <Answer>(question: object) =>
  new Promise<Answer>(resolve => {
    worker.onmessage = ({ data }) => resolve(data.answer)
    worker.postMessage({ ask: { id: ++lastId, ...question } })
  })

const list = document.getElementById('list')!

document.getElementById('open')!.onclick = async () => {
  const lines = await ask<string[]>({})
  list.replaceChildren(
    ...lines.map(text => Object.assign(document.createElement('li'), { textContent: text })),
  )
}
document.getElementById('close')!.onclick = () => list.replaceChildren()

Object.assign(globalThis, { importBooks: (importFrom?: string) => ask({ importFrom }) })
