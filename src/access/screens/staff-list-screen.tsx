/*
 * Lists the staff and opens the editor for one of them, beside the list in a wide layout and as a
 * pushed page otherwise. The 'staff' answer decides what is shown: a refusal takes the place of
 * the list and removes the add button, and the activity button appears only when the answer allows
 * it. The roles with their descriptions follow below the list when there are any.
 */
import HistoryIcon from 'icon:history'
import RolesIcon from 'icon:manage_accounts'
import AddPersonIcon from 'icon:person_add'
import { startTransition, useState } from 'react'
import { Button, IconButton } from '../../page/buttons/button'
import { useAnswer } from '../../page/door'
import { FloatingButton } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { Text } from '../../page/layout/text'
import { useIsWideLayout, useWindowIs } from '../../page/look/window-size'
import { EmptyStateText } from '../../page/rows/empty-state'
import { ListRow } from '../../page/rows/list-row'
import { NoticeCard } from '../../page/rows/notice-card'
import { RowGroup } from '../../page/rows/row-group'
import { SectionHeader } from '../../page/rows/section-header'
import { StatusChip } from '../../page/rows/status-chip'
import { push } from '../../page/stack/stack'
import { initialOf } from '../../shared/text'
import { ActivityLogScreen } from './activity-log-screen'
import { RolesScreen } from './roles-screen'
import { StaffEditorPage } from './staff-editor-page'

/** Who signs in on the group's phones, and as what. */
export function StaffListScreen() {
  const { refusal, staff, roles, showsActivity } = useAnswer('access', 'staff')
  const isWide = useIsWideLayout()
  // Under 500 pixels of height, the add button moves to the title bar even in a narrow window.
  const isShort = useWindowIs('(max-height: 499px)')
  // Undefined means nothing is opened, an object without an id means a new member, and one with an
  // id means that member. A bare id couldn't tell the first two apart. The id also serves as the
  // editor's key, with 'new' in its absence, so moving from one member to another builds a fresh
  // editor and doesn't carry typed values over.
  const [opened, setOpened] = useState<{ id?: string }>()

  const openStaffEditor = (id?: string) => {
    // As a transition the update isn't urgent, so React can keep the present detail on screen
    // while the next editor is being prepared.
    if (isWide) startTransition(() => setOpened({ id }))
    else push<void>(close => <StaffEditorPage staffId={id} close={close} />)
  }
  // Shared by the title bar button and the floating one, so both do the same. The handler calls
  // the opener without arguments, which keeps the click event from being taken for an id.
  const add = { onClick: () => openStaffEditor(), label: 'Tambah staf', icon: <AddPersonIcon /> }
  // Sees to it that at most one add button is drawn: in the title bar when the window is wide or
  // short, floating when it is narrow and tall. Both carry the same test id, which therefore stays
  // unique.
  const addsInTitleBar = isWide || isShort
  return (
    <PageFrame
      title="Staf & PIN"
      maxWidth={760}
      actions={
        <>
          {!refusal && addsInTitleBar && (
            <Button variant="text" icon={add.icon} onClick={add.onClick} testId="staff-add">
              {add.label}
            </Button>
          )}
          <IconButton
            icon={<RolesIcon />}
            label="Peran"
            onClick={() => push(() => <RolesScreen />)}
            testId="staff-roles"
          />
          {showsActivity && (
            <IconButton
              icon={<HistoryIcon />}
              label="Aktivitas"
              onClick={() => push(() => <ActivityLogScreen />)}
              testId="staff-activity"
            />
          )}
        </>
      }
      floating={!refusal && !addsInTitleBar && <FloatingButton {...add} testId="staff-add" />}
      detail={
        opened ? (
          <StaffEditorPage key={opened.id ?? 'new'} staffId={opened.id} close={() => setOpened(undefined)} />
        ) : (
          <EmptyStateText text={'Pilih staf di kiri, atau ketuk "Tambah staf".'} />
        )
      }
    >
      <Text tone="muted">
        Setiap staf masuk dengan nama & PIN sendiri. Peran menentukan apa yang boleh dilakukan.
      </Text>
      {refusal ? (
        <NoticeCard tone="error">{refusal}</NoticeCard>
      ) : (
        <RowGroup>
          {staff.map(({ id, name, username, role, outlets, active, isSelf }) => (
            <ListRow
              key={id}
              icon={initialOf(name)}
              title={name}
              titleTone={active ? undefined : 'muted'}
              detail={[role, username, outlets, !active && 'nonaktif'].filter(Boolean).join(' · ')}
              trailing={isSelf ? <StatusChip label="Anda" /> : undefined}
              selected={isWide && opened?.id === id}
              onClick={() => openStaffEditor(id)}
              testId={`staff-${username}`}
            />
          ))}
        </RowGroup>
      )}
      {roles.length > 0 && <SectionHeader title="Peran" />}
      {roles.length > 0 && (
        <RowGroup>
          {roles.map(({ id, label, description }) => (
            <ListRow key={id} title={label} detail={description} wholeDetail />
          ))}
        </RowGroup>
      )}
    </PageFrame>
  )
}
