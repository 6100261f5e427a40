/** Whatever of the kit is filled in. A list without any stays open while its button works. */
const FIELDS = 'input, textarea, [aria-pressed], [aria-haspopup]'
/** The ways out, and what is said. */
const STAYS_OPEN = 'header, nav, [data-message-place]'

/** Closes all that is filled in on the page or dialog around a button, and gives what opens it again. */
export function closeFields(button: HTMLElement): () => void {
  const page = button.closest('dialog') ?? wholePage(button)
  if (!page?.querySelector(FIELDS)) return () => {}
  const focused = document.activeElement as HTMLElement | null
  const closed = partsBeside(button, page)
  for (const part of closed) part.inert = true
  return () => {
    for (const part of closed) part.inert = false
    queueMicrotask(() => {
      // What was refused is mended next. Else the focus, which a closed field can't keep, goes back where it was.
      const wrong = page.querySelector<HTMLElement>('[aria-invalid=true]')
      if (wrong) wrong.focus()
      else if (!document.activeElement || document.activeElement === document.body) focused?.focus()
    })
  }
}

/** On a wide window the button may stand in a page beside its fields. */
function wholePage(part: Element): Element | null {
  const page = part.closest('[data-page]')
  return (page?.parentElement && wholePage(page.parentElement)) ?? page
}

/** What scrolls can still be read to its end: of that only the content is taken. */
function partsBeside(button: HTMLElement, page: Element): HTMLElement[] {
  const parts: HTMLElement[] = []
  for (let part: Element = button; part !== page; part = part.parentElement!)
    for (const other of part.parentElement!.children as HTMLCollectionOf<HTMLElement>) {
      if (other === part || other.matches(STAYS_OPEN)) continue
      const scrolling = other.matches('[data-scroll-area]')
        ? other
        : other.querySelector('[data-scroll-area]')
      parts.push(...(scrolling ? (scrolling.children as HTMLCollectionOf<HTMLElement>) : [other]))
    }
  return parts
}
