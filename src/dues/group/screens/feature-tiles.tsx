/*
 * Draws a titled grid of tiles, each an icon with a label below it that calls its own `onClick`.
 */
import ButtonBase from '@mui/material/ButtonBase'
import { styled } from '@mui/material/styles'
import type { ReactElement } from 'react'
import { SectionHeader } from '../../../page/rows/section-header'
import { toneArea } from '../../../page/rows/tones'

export interface FeatureTile {
  icon: ReactElement
  label: string
  onClick: () => void
  /**
   * Also the tile's key in the list, so no two tiles of one grid may share it.
   */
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
            <Tile key={testId} onClick={onClick} data-testid={testId}>
              <Sign data-category={category}>{icon}</Sign>
              {label}
            </Tile>
          ))}
        </Grid>
      </Area>
    </>
  )
}

/**
 * A container query looks at an element around the one it styles, so the grid needs this wrapper
 * to measure.
 */
const Area = styled('div')({ containerType: 'inline-size' })

/**
 * Four columns on a narrow area, five from 480px and six from 720px. At 720px both conditions hold
 * and the later one wins, so their order matters.
 */
const Grid = styled('div')({
  display: 'grid',
  gridTemplateColumns: 'repeat(4, 1fr)',
  gap: '8px 4px',
  '@container (min-width: 480px)': { gridTemplateColumns: 'repeat(5, 1fr)' },
  '@container (min-width: 720px)': { gridTemplateColumns: 'repeat(6, 1fr)' },
})

/**
 * Without `minWidth: 0` and the free line breaks, a long word in a label could widen its column
 * and squeeze the others.
 */
const Tile = styled(ButtonBase)(({ theme }) => ({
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
