import ChevronRightIcon from '@mui/icons-material/ChevronRight'
import Card from '@mui/material/Card'
import CardActionArea from '@mui/material/CardActionArea'
import { styled } from '@mui/material/styles'
import type { CSSProperties, ReactElement, ReactNode } from 'react'
import { tabularFigures } from '../theme'

interface FigureCardProps {
  /** None for a figure that says itself what it counts: "42 rumah aktif". */
  label?: string
  /** Already written out: "Rp1.250.000", "34 dari 40 rumah". */
  figure: string
  detail?: string
  icon?: ReactElement
  tone?: 'success' | 'error'
  onClick?: () => void
  /** Below the texts: a progress bar, a few rows. */
  children?: ReactNode
  testId?: string
}

/** The one figure that a glance should catch. */
export function FigureCard({
  label,
  figure,
  detail,
  icon,
  tone,
  onClick,
  children,
  testId,
}: FigureCardProps) {
  const content = (
    <Body>
      {label && (
        <Label>
          {icon}
          {label}
        </Label>
      )}
      <Figure
        data-tone={tone}
        style={{ '--letters': Math.max(figure.length, usualLetters) } as CSSProperties}
      >
        {figure}
      </Figure>
      {detail && <Detail>{detail}</Detail>}
      {children && <div style={{ marginTop: 4 }}>{children}</div>}
    </Body>
  )
  return (
    <Card data-testid={testId}>
      {onClick ? (
        <Tappable onClick={onClick}>
          {content}
          <ChevronRightIcon color="action" />
        </Tappable>
      ) : (
        content
      )}
    </Card>
  )
}

const Tappable = styled(CardActionArea)({
  display: 'flex',
  alignItems: 'center',
  height: '100%', // also where the card beside it is higher
  paddingRight: 16,
  '& > div': { flex: 1, marginRight: 8 },
})

/** An amount's; figures that stand side by side so have one size. */
const usualLetters = 13

const Body = styled('div')({
  containerType: 'inline-size',
  display: 'flex',
  flexDirection: 'column',
  gap: 4,
  margin: 16,
})

const Label = styled('span')(({ theme }) => ({
  ...theme.typography.body2,
  display: 'flex',
  alignItems: 'center',
  gap: 8,
  color: theme.vars!.palette.text.secondary,
}))

const Figure = styled('span')(({ theme }) => ({
  ...theme.typography.h5,
  ...tabularFigures,
  fontSize: 'min(1.5rem, 100cqi / (var(--letters) * 0.56))', // an amount never breaks in two, however narrow the card
  '&[data-tone=success]': { color: theme.vars!.palette.success.main },
  '&[data-tone=error]': { color: theme.vars!.palette.error.main },
}))

const Detail = styled('span')(({ theme }) => ({
  ...theme.typography.body2,
  color: theme.vars!.palette.text.secondary,
}))
