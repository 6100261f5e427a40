import ChevronRightIcon from '@mui/icons-material/ChevronRight'
import { styled } from '@mui/material/styles'
import type { ReactElement, ReactNode } from 'react'
import { tabularFigures } from '../theme'
import { tapArea } from '../theme-components'
import { RowBadge } from './row-badge'
import type { Tone } from './tones'

interface ListRowProps {
  /** An icon, or a short text such as an initial or a house number, in a round badge. */
  icon?: ReactElement | string
  iconTone?: Tone
  /** In place of the badge: a photo. */
  leading?: ReactNode
  title: string
  /** For the row that should catch the eye, or for one that no longer counts. */
  titleTone?: 'strong' | 'muted'
  /** At most two lines; the rest is cut. */
  detail?: string
  /** For rows that explain themselves to a newcomer: the detail takes the lines it needs, and keeps its own. */
  wholeDetail?: boolean
  /** Already written out, with its sign: "+Rp150.000". */
  amount?: string
  amountTone?: 'success' | 'error'
  /** A status chip or a word. A row that is tapped and has neither this nor an amount shows a chevron; `null` for none. */
  trailing?: ReactNode
  /** A button beside the row, with a tap of its own. */
  action?: ReactNode
  onClick?: () => void
  /** Open in the pane beside the list. */
  selected?: boolean
  disabled?: boolean
  testId?: string
}

export function ListRow(props: ListRowProps) {
  const { icon, title, detail, amount, onClick, disabled, testId } = props
  const { trailing = onClick && !amount && <ChevronRightIcon color="action" /> } = props
  const content = (
    <>
      {props.leading ?? (icon && <RowBadge tone={props.iconTone}>{icon}</RowBadge>)}
      <Texts data-tone={props.titleTone}>
        {title}
        {detail && <Detail data-whole={props.wholeDetail}>{detail}</Detail>}
      </Texts>
      {amount && <Amount data-tone={props.amountTone}>{amount}</Amount>}
      {trailing}
    </>
  )
  return (
    <Row data-selected={props.selected} data-disabled={disabled}>
      {onClick ? (
        <Tappable
          type="button"
          onClick={onClick}
          disabled={disabled}
          aria-current={props.selected}
          data-testid={testId}
        >
          {content}
        </Tappable>
      ) : (
        <Still data-testid={testId}>{content}</Still>
      )}
      {props.action}
    </Row>
  )
}

const Row = styled('div')(({ theme }) => ({
  display: 'flex',
  alignItems: 'center',
  '&[data-selected=true]': {
    backgroundColor: theme.vars!.palette.action.selected,
    boxShadow: `inset 4px 0 ${theme.vars!.palette.primary.main}`,
  },
  '&[data-disabled=true] > *': { opacity: 0.5 },
}))

const body = {
  display: 'flex',
  flex: 1,
  alignItems: 'center',
  gap: 12,
  minWidth: 0,
  minHeight: 64,
  padding: '10px var(--row-inset, 0px)',
  textAlign: 'start',
} as const

const Still = styled('div')(body)

/** Round as the group's corners, which would cut into the outline of the focus. */
const Tappable = styled('button')({ ...tapArea, ...body, borderRadius: 15 })

const Texts = styled('span')(({ theme }) => ({
  ...theme.typography.body1,
  flex: 1,
  minWidth: 0,
  overflowWrap: 'break-word',
  '&[data-tone=strong]': { fontWeight: 600 },
  '&[data-tone=muted]': { color: theme.vars!.palette.text.secondary },
}))

const Detail = styled('span')(({ theme }) => ({
  ...theme.typography.body2,
  display: '-webkit-box',
  WebkitBoxOrient: 'vertical',
  WebkitLineClamp: 2,
  overflow: 'hidden',
  color: theme.vars!.palette.text.secondary,
  '&[data-whole=true]': { display: 'block', whiteSpace: 'pre-line' },
}))

const Amount = styled('span')(({ theme }) => ({
  ...theme.typography.subtitle1,
  ...tabularFigures,
  whiteSpace: 'nowrap',
  '&[data-tone=success]': { color: theme.vars!.palette.success.main },
  '&[data-tone=error]': { color: theme.vars!.palette.error.main },
}))
