/*
 * Shows the blocks as one long list in which a row is either a block's heading or a strip of house
 * tiles. `boardRows` cuts the blocks into such rows for the current number of columns, so a new
 * window width cuts them afresh. The legend follows below the list.
 */
import { useWindowIs } from '../../../page/look/window-size'
import { LongList } from '../../../page/rows/long-list'
import type { MemberBoardBlock, MemberBoardEntry } from '../bill-board'
import styles from './house-board.module.css'
import { BoardLegend, HouseTile } from './house-tile'

/** The houses of a neighbourhood as they stand in it, block by block. */
export function HouseBoard({ blocks }: { blocks: readonly MemberBoardBlock[] }) {
  const columns = useBoardColumns()
  return (
    <>
      <LongList
        bare
        items={blocks.flatMap(block => boardRows(block, columns))}
        keyOf={({ key }) => key}
        row={({ block, houses }) =>
          block ? <BlockHeader block={block} /> : <HouseTileRow houses={houses} columns={columns} />
        }
        rowHeight={80}
        label="Rumah"
      />
      <BoardLegend />
    </>
  )
}

function useBoardColumns(): number {
  const isWide = useWindowIs('(min-width: 720px)')
  const isMiddle = useWindowIs('(min-width: 480px)')
  // The wide query goes first, because a wide window matches both: 800 px gives 6 columns, 600 px
  // gives 5 and 400 px gives 3.
  if (isWide) return 6
  return isMiddle ? 5 : 3
}

interface BoardRow {
  key: string
  /** At its beginning. */
  block?: MemberBoardBlock
  houses: MemberBoardEntry[]
}

/**
 * Seven houses in 3 columns give four rows: the heading, then 3, 3 and 1 houses. An empty block
 * gives its heading alone.
 */
function boardRows(block: MemberBoardBlock, columns: number): BoardRow[] {
  const rows: BoardRow[] = [{ key: `block ${block.block}`, block, houses: [] }]
  for (let at = 0; at < block.members.length; at += columns) {
    const houses = block.members.slice(at, at + columns)
    // `houses[0]` exists, since the loop stops before the end of the members.
    rows.push({ key: houses[0].memberId, houses })
  }
  return rows
}

function BlockHeader({ block: { block, paid, billable } }: { block: MemberBoardBlock }) {
  return (
    <div className={styles.block}>
      <h2>{block ? `Blok ${block}` : 'Tanpa blok'}</h2>
      <span data-testid={`block-${block}-paid`}>
        {paid} dari {billable} lunas
      </span>
    </div>
  )
}

/**
 * The grid gets the full number of columns even for a short last row, so its tiles line up with
 * those above.
 */
function HouseTileRow({ houses, columns }: { houses: readonly MemberBoardEntry[]; columns: number }) {
  return (
    <div className={styles.row} style={{ gridTemplateColumns: `repeat(${columns}, 1fr)` }}>
      {houses.map(house => (
        <HouseTile key={house.memberId} house={house} />
      ))}
    </div>
  )
}
