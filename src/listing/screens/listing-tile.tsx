/*
 * Shows a single row with the outlet's listing status, and a tap pushes the editor for that
 * location onto the screen stack. Icon and tone follow `isShown`, while the text comes ready-made
 * in the answer.
 */
import MapIcon from 'icon:map'
import ListedIcon from 'icon:travel_explore'
import { lazy } from 'react'
import { useAnswer } from '../../page/door'
import { ListRow } from '../../page/rows/list-row'
import { RowGroup } from '../../page/rows/row-group'
import { push } from '../../page/stack/stack'

/**
 * Loaded on first use, so showing the tile does not pull in the editor's code.
 */
const PublicProfileEditorScreen = lazy(() => import('./editor/editor-screen'))

/** Tells in a line how the outlet stands on the map, and opens its editor. */
export function ListingStatusTile() {
  const tile = useAnswer('listing', 'tile')
  // Without an answer there is no location to open, so nothing is drawn.
  if (!tile) return null
  const { locationId, isShown, status } = tile
  return (
    <RowGroup testId="profile-public-profile">
      <ListRow
        icon={isShown ? <ListedIcon /> : <MapIcon />}
        iconTone={isShown ? 'success' : 'neutral'}
        title="Tampil di aplikasi pelanggan"
        detail={status}
        wholeDetail
        onClick={() => push(close => <PublicProfileEditorScreen locationId={locationId} close={close} />)}
        testId={`public-profile-tile-${locationId}`}
      />
    </RowGroup>
  )
}
