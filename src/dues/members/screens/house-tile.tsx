import PaidIcon from '@mui/icons-material/CheckCircle'
import PaidAheadIcon from '@mui/icons-material/EventAvailable'
import EmptyIcon from '@mui/icons-material/HomeOutlined'
import NotBilledIcon from '@mui/icons-material/RemoveCircleOutlineOutlined'
import UnpaidIcon from '@mui/icons-material/Schedule'
import PartlyPaidIcon from '@mui/icons-material/Timelapse'
import ReliefIcon from '@mui/icons-material/VolunteerActivism'
import { styled, type Theme } from '@mui/material/styles'
import type { ReactElement } from 'react'
import { push } from '../../../page/stack/stack'
import { tabularFigures } from '../../../page/theme'
import { tapArea } from '../../../page/theme-components'
import { labelOf } from '../../../shared/labels/label-of'
import { type BoardStatus, statusStyles } from '../../../shared/labels/members'
import type { MemberBoardEntry } from '../bill-board'
import { MemberDetailScreen } from './member-detail-screen'

/** One house on the board: its colour tells from afar whether the month is paid. */
export function HouseTile({ house }: { house: MemberBoardEntry }) {
  const { memberId, code, name, active, state, hasRelief } = house
  const label = labelOf(statusStyles, state)
  return (
    <Tile
      type="button"
      data-state={state}
      data-left={!active}
      onClick={() => push(() => <MemberDetailScreen memberId={memberId} />)}
      aria-label={`Rumah ${code}, ${label}${name && `, ${name}`}`}
      data-testid={`house-${code}`}
    >
      <strong>
        <span>{code}</span>
        {hasRelief && state !== 'KERINGANAN' && <ReliefIcon />}
        {statusIcons[state]}
      </strong>
      <b>{label}</b>
      {name && <small>{name}</small>}
    </Tile>
  )
}

/** What the signs mean. */
export function BoardLegend() {
  return (
    <Legend data-testid="board-legend">
      {statusStyles.map(({ code, label }) => (
        <span key={code}>
          {statusIcons[code]}
          {label}
        </span>
      ))}
    </Legend>
  )
}

const statusIcons: Readonly<Record<BoardStatus, ReactElement>> = {
  LUNAS: <PaidIcon />,
  SEBAGIAN: <PartlyPaidIcon />,
  BELUM: <UnpaidIcon />,
  DI_MUKA: <PaidAheadIcon />,
  KOSONG: <EmptyIcon />,
  KERINGANAN: <ReliefIcon />,
  NONE: <NotBilledIcon />,
}

/** By day, and by night. */
const statusColours = (theme: Theme) => {
  const { palette } = theme.vars!
  const pair = (backgroundColor: string, color: string, nightBackground: string, nightColor: string) => ({
    backgroundColor,
    color,
    ...theme.applyStyles('dark', { backgroundColor: nightBackground, color: nightColor }),
  })
  return {
    '&[data-state=LUNAS]': pair('#dcfce7', '#14532d', '#0b3d2e', '#a7f3d0'),
    '&[data-state=SEBAGIAN]': pair('#fef3c7', '#78350f', '#453005', '#fde68a'),
    '&[data-state=BELUM]': { backgroundColor: palette.error.container, color: palette.error.onContainer },
    '&[data-state=DI_MUKA]': pair('#dbeafe', '#1e3a8a', '#13305a', '#bfdbfe'),
    '&[data-state=KOSONG]': {
      backgroundColor: palette.background.raised,
      color: palette.text.secondary,
    },
    '&[data-state=KERINGANAN]': pair('#ede9fe', '#4c1d95', '#3b2266', '#ddd6fe'),
  }
}

/** One styled element for the whole tile: a board of a thousand houses opens with it. */
const Tile = styled('button')(({ theme }) => ({
  ...tapArea,
  ...theme.typography.caption,
  flexDirection: 'column',
  alignItems: 'stretch',
  justifyContent: 'flex-start',
  gap: 2,
  minWidth: 0,
  minHeight: 72,
  padding: 8,
  border: `1px solid ${theme.vars!.palette.divider}`,
  borderRadius: 12,
  lineHeight: 1.25,
  textAlign: 'start',
  color: theme.vars!.palette.text.primary,
  backgroundColor: theme.vars!.palette.background.paper,
  ...statusColours(theme),
  '&[data-left=true]': { borderStyle: 'dashed', opacity: 0.6 },
  '& > strong': {
    ...theme.typography.body1,
    ...tabularFigures,
    display: 'flex',
    alignItems: 'center',
    gap: 2,
    fontWeight: 800,
  },
  '& > strong > span': { flex: 1, minWidth: 0, overflowWrap: 'anywhere' },
  '& > strong > svg': { fontSize: 18 },
  '& > b': { fontWeight: 600 },
  '& > small': {
    display: '-webkit-box',
    WebkitBoxOrient: 'vertical',
    WebkitLineClamp: 2,
    overflow: 'hidden',
    overflowWrap: 'anywhere',
    fontSize: 'inherit',
  },
}))

const Legend = styled('div')(({ theme }) => ({
  ...theme.typography.caption,
  display: 'flex',
  flexWrap: 'wrap',
  gap: '6px 12px',
  color: theme.vars!.palette.text.secondary,
  '& > span': { display: 'flex', alignItems: 'center', gap: 4 },
  '& svg': { fontSize: 16 },
}))
