import { type AppDatabase, queryAll } from '../core/database'
import { findDefaultLocationId } from '../core/device-location'
import { getSetting } from '../core/settings'
import { formatYmdKey } from '../shared/dates'
import { wholeOr } from '../shared/numbers'
import { compareByCodeUnits } from '../shared/text'
import { dailyDrawerMarker, type Shift } from './shifts'

/** What a daily drawer held; its row doesn't say, since every day begins with what the last one left. */
export interface DrawerFigures {
  receivableCash: number
  opening: number
  closing: number
}

/** A location's daily drawer with the sums of what it took in and gave out. */
type Drawer = Shift & {
  paid: number | null
  change: number | null
  moved: number | null
  refunded: number | null
}

const DRAWERS = `
  SELECT d.*,
    (SELECT sum(p.amount) FROM sales s JOIN payments p ON p.sale_id = s.id
      WHERE s.shift_id = d.id AND s.status = 'COMPLETED' AND p.method = 'CASH') AS paid,
    (SELECT sum(change_amount) FROM sales WHERE shift_id = d.id AND status = 'COMPLETED') AS change,
    (SELECT sum(CASE type WHEN 'IN' THEN amount WHEN 'OUT' THEN -amount END)
      FROM cash_movements WHERE shift_id = d.id) AS moved,
    (SELECT sum(total - receivable_credit) FROM refunds WHERE shift_id = d.id AND method = 'CASH') AS refunded
  FROM shifts d
  WHERE d.location_id = ? AND instr(d.note, ?) = 1`

/** The figures of every daily drawer of a location by shift id: each one's opening depends on all before it. */
export function dailyDrawerFiguresByLocation(
  db: AppDatabase,
  locationId: string,
): Map<string, DrawerFigures> {
  const drawers = inOrderOfDays(db, queryAll<Drawer>(db, DRAWERS, [locationId, dailyDrawerMarker]))
  const receivableCash = shareReceivableCash(db, locationId, drawers)
  const figures = new Map<string, DrawerFigures>()
  let opening = drawers[0]?.opening_cash ?? 0
  drawers.forEach((drawer, i) => {
    const cashSales = drawer.paid === null ? 0 : drawer.paid - (drawer.change ?? 0)
    const closing = opening + cashSales + receivableCash[i] + (drawer.moved ?? 0) - (drawer.refunded ?? 0)
    figures.set(drawer.id, { receivableCash: receivableCash[i], opening, closing })
    opening = closing
  })
  return figures
}

function inOrderOfDays(db: AppDatabase, drawers: Drawer[]): Drawer[] {
  const startHour = drawerDayStartHour(db)
  const places = drawers.map(drawer => ({ drawer, ...placeOfDrawer(drawer, startHour) }))
  places.sort(
    (a, b) =>
      compareByCodeUnits(a.day, b.day) ||
      a.sequence - b.sequence ||
      compareByCodeUnits(a.drawer.id, b.drawer.id),
  )
  return places.map(({ drawer }) => drawer)
}

const drawerNumberPattern = /(\d{4})(\d{2})(\d{2})(?:-(\d+))?$/

/** The number names the day and, when a drawer was opened again, which of that day it is. */
function placeOfDrawer({ number, opened_at }: Shift, startHour: number): { day: string; sequence: number } {
  const parts = drawerNumberPattern.exec(number)
  if (parts) return { day: parts.slice(1, 4).join('-'), sequence: Number(parts[4] ?? 1) }
  const sinceStart = new Date(Date.parse(opened_at) - startHour * 3_600_000)
  return { day: formatYmdKey(sinceStart), sequence: 1 }
}

/** Sales shortly after midnight still belong to the evening. */
function drawerDayStartHour(db: AppDatabase): number {
  const hour = getSetting<{ dayStartHour?: unknown } | null>(db, 'cash')?.dayStartHour
  return wholeOr(hour, 0, 12, 4)
}

/** Payments of debts name no drawer: each belongs to the first that was open when it came. */
function shareReceivableCash(db: AppDatabase, locationId: string, drawers: Drawer[]): number[] {
  const shares = drawers.map(() => 0)
  if (drawers.length === 0) return shares
  const payments = queryAll<{ at: string; amount: number }>(
    db,
    "SELECT p.at, p.amount FROM receivable_payments p JOIN cash_accounts a ON a.id = p.account_id WHERE a.type = 'CASH_DRAWER' AND coalesce(a.location_id, ?) = ?",
    [findDefaultLocationId(db) ?? null, locationId],
  )
  for (const { at, amount } of payments) {
    const owner = drawers.findIndex(
      ({ opened_at, closed_at }, i) =>
        at >= opened_at &&
        (closed_at === null || at <= closed_at) &&
        (i === drawers.length - 1 || at < drawers[i + 1].opened_at),
    )
    if (owner >= 0) shares[owner] += amount
  }
  return shares
}
