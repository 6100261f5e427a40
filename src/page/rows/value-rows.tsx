import { styled } from '@mui/material/styles'
import type { ReactNode } from 'react'
import { tabularFigures } from '../theme'

interface LabelValueRowProps {
  label: string
  value: string
  /** For the line that counts: a total. */
  emphasis?: boolean
  tone?: 'success' | 'error'
  /** A button before the value, which so stays in line with the values above and below. */
  action?: ReactNode
  testId?: string
}

/** A long value wraps within its share of the row and never pushes the label out. */
export function LabelValueRow({ label, value, emphasis, tone, action, testId }: LabelValueRowProps) {
  return (
    <Row data-emphasis={emphasis} data-testid={testId}>
      <Label>{label}</Label>
      {action}
      <Value data-tone={tone}>{value}</Value>
    </Row>
  )
}

interface TabularAmountRowProps {
  label: string
  value: string
  small?: boolean
  bold?: boolean
  testId?: string
}

/** One line of a report: the figures of lines below one another stand in columns. */
export function TabularAmountRow({ label, value, small, bold, testId }: TabularAmountRowProps) {
  return (
    <ReportLine data-small={small} data-bold={bold} data-testid={testId}>
      <Label>{label}</Label>
      <span>{value}</span>
    </ReportLine>
  )
}

const Row = styled('div')(({ theme }) => ({
  ...theme.typography.body1,
  display: 'flex',
  gap: 16,
  padding: '6px var(--row-inset, 0px)',
  '&[data-emphasis=true]': { ...theme.typography.subtitle1, fontWeight: 700 },
}))

const Label = styled('span')({ flex: 1, minWidth: 0, overflowWrap: 'break-word' })

const Value = styled('span')(({ theme }) => ({
  ...tabularFigures,
  maxWidth: '60%',
  overflowWrap: 'break-word',
  textAlign: 'end',
  fontWeight: 600,
  '[data-emphasis=true] &': { fontWeight: 700 },
  '&[data-tone=success]': { color: theme.vars!.palette.success.main },
  '&[data-tone=error]': { color: theme.vars!.palette.error.main },
}))

const ReportLine = styled('div')(({ theme }) => ({
  ...theme.typography.body2,
  ...tabularFigures,
  display: 'flex',
  gap: 8,
  padding: '2px var(--row-inset, 0px)',
  '&[data-small=true]': { fontSize: '0.8125rem', color: theme.vars!.palette.text.secondary },
  '&[data-bold=true]': { fontWeight: 700 },
}))
