/*
 * Offers the ways to add members in a sheet and opens the screen of the chosen one. Each way
 * carries its screen with it; the menu drops those that do not suit the group's kind, and the
 * `value` that the sheet answers leads back to the entry.
 */
import type { ComponentType } from 'react'
import { chooseFromSheet } from '../../../page/dialogs/sheets'
import { type Close, push } from '../../../page/stack/stack'
import type { MemberKind } from '../../../shared/group-kinds'
import { BulkHousesScreen } from './bulk-houses-screen'
import { MemberFormScreen } from './member-form-screen'
import { MemberImportScreen } from './member-import-screen'
import { PasteListScreen } from './paste-list-screen'

interface WayToAdd {
  value: string
  label: string
  detail?: string
  testId: string
  Screen: ComponentType<{ close: Close<void> }>
  /** Which members can come this way; all without it. */
  kind?: MemberKind
}

/** From one by one to all at once. */
const waysToAdd = (memberWord: string): WayToAdd[] => [
  { value: 'one', label: `Tambah satu ${memberWord}`, testId: 'add-one', Screen: MemberFormScreen },
  {
    value: 'bulk',
    label: 'Tambah banyak rumah sekaligus',
    detail: 'mis. Blok A nomor 1 sampai 20',
    testId: 'add-bulk',
    Screen: BulkHousesScreen,
    kind: 'RUMAH',
  },
  {
    value: 'paste',
    label: 'Tempel daftar dari WA',
    detail: 'Salin daftar dari grup WA, tempel di sini',
    testId: 'add-paste',
    Screen: PasteListScreen,
  },
  { value: 'import', label: 'Impor dari Excel', testId: 'add-import', Screen: MemberImportScreen },
]

export async function showAddMembersMenu(memberKind: MemberKind, memberWord: string): Promise<void> {
  const word = memberWord.toLowerCase()
  // A way without `kind` takes on the group's own through the default and so stays. With RUMAH all
  // four are offered; with ORANG the one for many houses at once falls out.
  const ways = waysToAdd(word).filter(({ kind = memberKind }) => kind === memberKind)
  const choice = await chooseFromSheet(`Tambah ${word}`, ways)
  const way = ways.find(({ value }) => value === choice)
  // A choice that fits none of the ways opens nothing.
  if (way) await push<void>(close => <way.Screen close={close} />)
}
