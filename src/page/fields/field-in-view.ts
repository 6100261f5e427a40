/** The keyboard takes half of the window: the field in use stays in the other half. */
export function keepFieldInView() {
  const show = () => {
    const { activeElement } = document
    if (activeElement?.matches('input, textarea')) activeElement.scrollIntoView({ block: 'nearest' })
  }
  window.addEventListener('resize', show)
  return () => window.removeEventListener('resize', show)
}
