/** An icon is as large as `--icon-size` and coloured like the text around it. Screen readers pass over it. */
export const iconOf = (path: string) => () => (
  <svg viewBox="0 -960 960 960" aria-hidden="true">
    <path d={path} />
  </svg>
)
