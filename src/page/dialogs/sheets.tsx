/*
 * Shows a short menu of actions as a sheet and gives the value of the row that was tapped. The
 * photo question is one such menu with two fixed rows.
 */
import CameraIcon from 'icon:photo_camera'
import GalleryIcon from 'icon:photo_library'
import type { ReactElement } from 'react'
import { ListRow } from '../rows/list-row'
import { RowGroup } from '../rows/row-group'
import { push } from '../stack/stack'
import { SheetFrame } from './sheet-frame'

/**
 * The label doubles as the React key, as a value may be of any type, so two actions in one menu
 * need different labels.
 */
export interface SheetAction<Value> {
  value: Value
  label: string
  detail?: string
  icon?: ReactElement
  disabled?: boolean
  testId?: string
}

/** A menu of actions, or one choice of a few; none when it was left. */
export function chooseFromSheet<Value>(
  title: string,
  actions: readonly SheetAction<Value>[],
  options: { subtitle?: string; testId?: string } = {},
) {
  // The value stays out of the row's props and is held by its tap handler, which closes the layer
  // with it. Leaving goes through the same `close`, but without a value.
  return push<Value>(close => (
    <SheetFrame title={title} {...options} onClose={close}>
      <RowGroup>
        {actions.map(({ value, label, ...row }) => (
          <ListRow key={label} {...row} title={label} trailing={null} onClick={() => close(value)} />
        ))}
      </RowGroup>
    </SheetFrame>
  ))
}

export type PhotoSource = 'CAMERA' | 'GALLERY'

/**
 * Only asks for the source: a tap on "Ambil foto" gives 'CAMERA', and taking the photo is up to
 * the caller.
 */
export function photoSourceSheet() {
  return chooseFromSheet<PhotoSource>('Foto bukti bayar', [
    { value: 'CAMERA', label: 'Ambil foto', icon: <CameraIcon />, testId: 'proof-camera' },
    { value: 'GALLERY', label: 'Pilih dari galeri', icon: <GalleryIcon />, testId: 'proof-gallery' },
  ])
}
