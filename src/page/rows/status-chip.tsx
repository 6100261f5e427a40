import { styled } from '@mui/material/styles'
import type { ReactElement } from 'react'
import { type Tone, toneArea } from './tones'

interface StatusChipProps {
  label: string
  tone?: Tone
  icon?: ReactElement
  testId?: string
}

/** Says how something stands; it can't be tapped. */
export function StatusChip({ label, tone = 'neutral', icon, testId }: StatusChipProps) {
  return (
    <Area tone={tone} data-testid={testId}>
      {icon}
      {label}
    </Area>
  )
}

const Area = styled('span', { shouldForwardProp: name => name !== 'tone' })<{ tone: Tone }>(
  ({ theme, tone }) => ({
    ...theme.typography.body2,
    display: 'inline-flex',
    flex: 'none',
    alignItems: 'center',
    gap: 6,
    minHeight: 28,
    padding: '2px 10px',
    borderRadius: 14,
    fontWeight: 600,
    ...toneArea(theme, tone),
    '& .MuiSvgIcon-root': { fontSize: 18, marginLeft: -2 },
  }),
)
