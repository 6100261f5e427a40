/*
 * Draws a house as a button with its code, its state and a name if there is one, and opens the
 * member's detail on a tap. Tile and legend take their labels from `statusStyles` and their icons
 * from `statusIcons`, so a sign on the board means what the legend says.
 */
import PaidIcon from 'icon:check_circle-fill'
import NotBilledIcon from 'icon:do_not_disturb_on'
import PaidAheadIcon from 'icon:event_available-fill'
import EmptyIcon from 'icon:home'
import UnpaidIcon from 'icon:schedule'
import PartlyPaidIcon from 'icon:timelapse'
import ReliefIcon from 'icon:volunteer_activism-fill'
import type { ReactElement } from 'react'
import { push } from '../../../page/stack/stack'
import { labelOf } from '../../../shared/labels/label-of'
import { type BoardStatus, statusStyles } from '../../../shared/labels/members'
import type { MemberBoardEntry } from '../bill-board'
import styles from './house-board.module.css'
import { MemberDetailScreen } from './member-detail-screen'

/** One house on the board: its colour tells from afar whether the month is paid. */
export function HouseTile({ house }: { house: MemberBoardEntry }) {
  const { memberId, code, name, active, state, hasRelief } = house
  const label = labelOf(statusStyles, state)
  // The extra relief icon is skipped for KERINGANAN, whose own status icon is the same one and
  // would appear twice. A house that is LUNAS and has relief shows both icons. With an empty name,
  // the spoken label ends after the state.
  return (
    <button
      className={styles.tile}
      type="button"
      aria-label={`Rumah ${code}, ${label}${name && `, ${name}`}`}
      data-state={state}
      data-left={!active}
      onClick={() => push(() => <MemberDetailScreen memberId={memberId} />)}
      data-testid={`house-${code}`}
    >
      <strong>
        <span>{code}</span>
        {hasRelief && state !== 'KERINGANAN' && <ReliefIcon />}
        {statusIcons[state]}
      </strong>{' '}
      <b>{label}</b> {name && <small>{name}</small>}
    </button>
  )
}

/** What the signs mean. */
export function BoardLegend() {
  return (
    <div className={styles.legend} data-testid="board-legend">
      {statusStyles.map(({ code, label }) => (
        <span key={code}>
          {statusIcons[code]}
          {label}
        </span>
      ))}
    </div>
  )
}

/**
 * The Record type demands an icon for each BoardStatus, so a new status without one fails the type
 * check.
 */
const statusIcons: Readonly<Record<BoardStatus, ReactElement>> = {
  LUNAS: <PaidIcon />,
  SEBAGIAN: <PartlyPaidIcon />,
  BELUM: <UnpaidIcon />,
  DI_MUKA: <PaidAheadIcon />,
  KOSONG: <EmptyIcon />,
  KERINGANAN: <ReliefIcon />,
  NONE: <NotBilledIcon />,
}
