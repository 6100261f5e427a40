import { styled } from '@mui/material/styles'
import type { ReactElement } from 'react'
import { SectionHeader } from '../../../page/rows/section-header'
import { toneArea } from '../../../page/rows/tones'
import { tapArea } from '../../../page/theme-components'

export interface FeatureTile {
  icon: ReactElement
  label: string
  onClick: () => void
  testId: string
  /** What has to do with money stands out from the group's daily work. */
  category: 'operational' | 'money'
}

/** The ways from the home into everything that a group can do. */
export function FeatureTiles({ title, tiles }: { title: string; tiles: readonly FeatureTile[] }) {
  return (
    <>
      <SectionHeader title={title} />
      <Area>
        <Grid>
          {tiles.map(({ icon, label, onClick, testId, category }) => (
            <Tile key={testId} type="button" onClick={onClick} data-testid={testId}>
              <Sign data-category={category}>{icon}</Sign>
              {label}
            </Tile>
          ))}
        </Grid>
      </Area>
    </>
  )
}

const Area = styled('div')({ containerType: 'inline-size' })

/** So many in a row, or fewer where large letters need the room for a whole word. */
const tilesInRow = (most: number) => ({
  gridTemplateColumns: `repeat(auto-fill, minmax(max(4.5rem, (100% - ${most - 1} * 4px) / ${most}), 1fr))`,
})

const Grid = styled('div')({
  display: 'grid',
  gap: '8px 4px',
  ...tilesInRow(4),
  '@container (min-width: 480px)': tilesInRow(5),
  '@container (min-width: 720px)': tilesInRow(6),
})

const Tile = styled('button')(({ theme }) => ({
  ...tapArea,
  ...theme.typography.caption,
  flexDirection: 'column',
  justifyContent: 'flex-start',
  gap: 6,
  minWidth: 0,
  padding: '8px 2px',
  borderRadius: 16,
  textAlign: 'center',
  overflowWrap: 'anywhere',
}))

const Sign = styled('span')(({ theme }) => ({
  display: 'flex',
  padding: 14,
  borderRadius: 16,
  ...toneArea(theme, 'info'),
  '&[data-category=money]': toneArea(theme, 'success'),
}))
