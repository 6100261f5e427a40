import { styled } from '@mui/material/styles'
import useMediaQuery from '@mui/material/useMediaQuery'
import { LongList } from '../../../page/rows/long-list'
import type { MemberBoardBlock, MemberBoardEntry } from '../bill-board'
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
        rowHeight={96}
        label="Rumah"
      />
      <BoardLegend />
    </>
  )
}

function useBoardColumns(): number {
  const isWide = useMediaQuery('(min-width:720px)', { noSsr: true })
  const isMiddle = useMediaQuery('(min-width:480px)', { noSsr: true })
  if (isWide) return 6
  return isMiddle ? 5 : 3
}

interface BoardRow {
  key: string
  /** At its beginning. */
  block?: MemberBoardBlock
  houses: MemberBoardEntry[]
}

function boardRows(block: MemberBoardBlock, columns: number): BoardRow[] {
  const rows: BoardRow[] = [{ key: `block ${block.block}`, block, houses: [] }]
  for (let at = 0; at < block.members.length; at += columns) {
    const houses = block.members.slice(at, at + columns)
    rows.push({ key: houses[0].memberId, houses })
  }
  return rows
}

function BlockHeader({ block: { block, paid, billable } }: { block: MemberBoardBlock }) {
  return (
    <Header>
      <h2>{block ? `Blok ${block}` : 'Tanpa blok'}</h2>
      <span data-testid={`block-${block}-paid`}>
        {paid} dari {billable} lunas
      </span>
    </Header>
  )
}

function HouseTileRow({ houses, columns }: { houses: readonly MemberBoardEntry[]; columns: number }) {
  return (
    <Row style={{ gridTemplateColumns: `repeat(${columns}, 1fr)` }}>
      {houses.map(house => (
        <HouseTile key={house.memberId} house={house} />
      ))}
    </Row>
  )
}

const Header = styled('div')(({ theme }) => ({
  ...theme.typography.body2,
  display: 'flex',
  alignItems: 'baseline',
  justifyContent: 'space-between',
  gap: 8,
  padding: '12px 0 8px',
  '& > h2': { ...theme.typography.subtitle1, margin: 0, color: theme.vars!.palette.primary.main },
}))

const Row = styled('div')({ display: 'grid', gap: 8, paddingBottom: 8 })
