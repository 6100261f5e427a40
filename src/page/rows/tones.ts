import type { Theme } from '@mui/material/styles'

/** What a colour means: all is well, look here, something is wrong, good to know, nothing special. */
export type Tone = 'success' | 'warning' | 'error' | 'info' | 'neutral'

/** The quiet area of a tone and the text on it. */
export function toneArea(theme: Theme, tone: Tone) {
  const { palette } = theme.vars!
  if (tone === 'neutral') return { backgroundColor: palette.background.raised, color: palette.text.primary }
  return { backgroundColor: palette[tone].container, color: palette[tone].onContainer }
}
