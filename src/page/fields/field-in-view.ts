/** The keyboard takes half of the window: the field in use stays in the other half. */
export function keepFieldInView() {
  const show = () => {
    const { activeElement } = document
    if (activeElement?.matches('input, textarea')) showAll(activeElement)
  }
  window.addEventListener('resize', show)
  return () => window.removeEventListener('resize', show)
}

const showAll = (element: Element) => element.scrollIntoView({ block: 'nearest' })

/**
 * A choice can bring more fields right below it, or what it costs, behind "Simpan": they come into view, as far as the
 * choice stays in it.
 */
export function showFieldsOfChoice() {
  const added = new Set<Node>()
  let choice: Element | null = null
  const observer = new MutationObserver(records => {
    for (const { addedNodes } of records) for (const node of addedNodes) added.add(node)
    const fields = fieldsBelow(choice!, added)
    if (!fields) return
    stop()
    showAll(fields)
    showAll(choice!)
  })
  const stop = () => observer.disconnect()
  const watch = ({ target }: Event) => {
    stop()
    added.clear()
    choice = (target as Element).closest('[aria-pressed], label')
    const area = choice?.closest('[data-scroll-area]')
    if (area) observer.observe(area, { childList: true, subtree: true })
  }
  window.addEventListener('click', watch, true) // before the choice is drawn
  window.addEventListener('pointerdown', stop, true) // who scrolls on must not be thrown back
  return () => {
    window.removeEventListener('click', watch, true)
    window.removeEventListener('pointerdown', stop, true)
  }
}

/** The last of the new elements that follow the choice, if there is a field or a paragraph among them. */
function fieldsBelow(choice: Element, added: ReadonlySet<Node>): Element | undefined {
  let last: Element | undefined
  let hasField = false
  for (let row: Element | null = choice; row && !last; row = row.parentElement)
    for (let next = row.nextElementSibling; next && added.has(next); next = next.nextElementSibling) {
      last = next
      hasField ||= next.matches(`p, ${FIELDS}`) || next.querySelector(FIELDS) !== null
    }
  return hasField ? last : undefined
}

const FIELDS = 'input, textarea, [role=group]'
