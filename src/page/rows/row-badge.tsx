import { styled } from '@mui/material/styles'
import { type Tone, toneArea } from './tones'

/** The round sign at the start of a row: an icon, an initial or a house number. */
export const RowBadge = styled('span', { shouldForwardProp: name => name !== 'tone' })<{ tone?: Tone }>(
  ({ theme, tone }) => ({
    ...theme.typography.caption,
    fontWeight: 600,
    display: 'flex',
    flex: 'none',
    alignItems: 'center',
    justifyContent: 'center',
    width: 40,
    height: 40,
    borderRadius: 20,
    ...toneArea(theme, tone ?? 'info'),
  }),
)
