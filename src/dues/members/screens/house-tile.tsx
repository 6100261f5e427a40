import PaidIcon from '@mui/icons-material/CheckCircle'
import PaidAheadIcon from '@mui/icons-material/EventAvailable'
import EmptyIcon from '@mui/icons-material/HomeOutlined'
import NotBilledIcon from '@mui/icons-material/RemoveCircleOutlineOutlined'
import UnpaidIcon from '@mui/icons-material/Schedule'
import PartlyPaidIcon from '@mui/icons-material/Timelapse'
import ReliefIcon from '@mui/icons-material/VolunteerActivism'
import ButtonBase from '@mui/material/ButtonBase'
import { styled, type Theme } from '@mui/material/styles'
import type { ReactElement } from 'react'
import { push } from '../../../page/stack'
import { tabularFigures } from '../../../page/theme'
import { labelOf } from '../../../shared/labels/label-of'
import { type BoardStatus, statusStyles } from '../../../shared/labels/members'
import type { MemberBoardEntry } from '../bill-board'
import { MemberDetailScreen } from './member-detail-screen'

/** One house on the board: its colour tells from afar whether the month is paid. */
export function HouseTile({ house }: { house: MemberBoardEntry }) {
  const { memberId, code, name, state, hasRelief } = house
  const label = labelOf(statusStyles, state)
  return (
    <Tile
      data-state={state}
      onClick={() => push(() => <MemberDetailScreen memberId={memberId} />)}
      aria-label={['Rumah', `${code},`, name ? `${label}, ${name}` : label].join(' ')}
      data-testid={`house-${code}`}
    >
      <Code>
        <span>{code}</span>
        {hasRelief && state !== 'KERINGANAN' && <ReliefIcon />}
        {statusIcons[state]}
      </Code>
      <Status>{label}</Status>
      {name && <Name>{name}</Name>}
    </Tile>
  )
}

/** What the signs mean. */
export function BoardLegend() {
  return (
    <Legend data-testid="board-legend">
      {statusStyles.map(({ code, label }) => (
        <Status key={code}>
          {statusIcons[code]}
          {label}
        </Status>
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

const Tile = styled(ButtonBase)(({ theme }) => ({
  flexDirection: 'column',
  alignItems: 'stretch',
  justifyContent: 'flex-start',
  gap: 2,
  minWidth: 0,
  minHeight: 72,
  padding: 8,
  border: `1px solid ${theme.vars!.palette.divider}`,
  borderRadius: 12,
  textAlign: 'start',
  backgroundColor: theme.vars!.palette.background.paper,
  ...statusColours(theme),
  '&.Mui-focusVisible': { outline: `2px solid ${theme.vars!.palette.primary.main}`, outlineOffset: 1 },
}))

const Code = styled('span')(({ theme }) => ({
  ...theme.typography.body1,
  ...tabularFigures,
  display: 'flex',
  alignItems: 'center',
  gap: 2,
  fontWeight: 800,
  '& > span': { flex: 1, minWidth: 0, overflowWrap: 'anywhere' },
  '& > svg': { fontSize: 18 },
}))

const Status = styled('span')(({ theme }) => ({
  ...theme.typography.caption,
  fontWeight: 600,
  lineHeight: 1.25,
}))

const Name = styled('span')(({ theme }) => ({
  ...theme.typography.caption,
  display: '-webkit-box',
  WebkitBoxOrient: 'vertical',
  WebkitLineClamp: 2,
  overflow: 'hidden',
  overflowWrap: 'anywhere',
  lineHeight: 1.25,
}))

const Legend = styled('div')(({ theme }) => ({
  display: 'flex',
  flexWrap: 'wrap',
  gap: '6px 12px',
  color: theme.vars!.palette.text.secondary,
  '& > span': { display: 'flex', alignItems: 'center', gap: 4 },
  '& svg': { fontSize: 16 },
}))
