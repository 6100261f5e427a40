/*
 * Lists the serving officers, the handovers under way and the officers whose term has ended, from
 * a single answer. Someone who may manage can add an officer, or tap a serving one to choose
 * between a handover, an edit and the end of the term. The first two open a screen of their own,
 * and the last asks for confirmation and is done from here. Handover rows open the report for
 * everyone, whatever `canManage` says.
 */
import ReportIcon from 'icon:assignment'
import EditIcon from 'icon:edit'
import EndIcon from 'icon:event_busy'
import HistoryIcon from 'icon:history'
import MoreIcon from 'icon:more_vert'
import PersonIcon from 'icon:person'
import AddIcon from 'icon:person_add'
import SwapIcon from 'icon:swap_horiz'
import type { ReactNode } from 'react'
import { Button } from '../../../../page/buttons/button'
import { confirmDialog } from '../../../../page/dialogs/dialogs'
import { chooseFromSheet } from '../../../../page/dialogs/sheets'
import { type Answer, useAction, useAnswer } from '../../../../page/door'
import { PageFrame } from '../../../../page/frame/frame'
import { Note } from '../../../../page/layout/text'
import { EmptyStateText } from '../../../../page/rows/empty-state'
import { ListRow } from '../../../../page/rows/list-row'
import { NoticeCard } from '../../../../page/rows/notice-card'
import { RowGroup } from '../../../../page/rows/row-group'
import { SectionHeader } from '../../../../page/rows/section-header'
import { push } from '../../../../page/stack/stack'
import { formatDateLong } from '../../../../shared/dates'
import { HandoverDetailScreen } from './handover-detail-screen'
import { HandoverStartScreen } from './handover-start-screen'
import { OfficerFormScreen } from './officer-form-screen'

type Officers = Answer<'officers', 'list'>

/**
 * Taken from the answer, so it follows when the list changes. The start screen imports it as a
 * type only, which leaves no circular import at run time, though this file imports that screen.
 */
export type Officer = Officers['serving'][number]

/** Who runs the group, and who did. */
export function OfficersScreen() {
  const { serving, leftToDo, handovers, ended, canManage, hasResidentPages } = useAnswer('officers', 'list')
  return (
    <PageFrame title="Pengurus" testId="officers">
      <SectionHeader title="Pengurus sekarang" />
      {serving.length === 0 ? (
        <EmptyStateText
          text={`Belum ada pengurus. Tambahkan Ketua dan Bendahara supaya ${hasResidentPages ? 'namanya tampil di tautan warga dan ' : ''}riwayatnya tercatat.`}
        />
      ) : (
        <RowGroup>
          {serving.map(officer => (
            <ServingRow key={officer.id} officer={officer} canManage={canManage} />
          ))}
        </RowGroup>
      )}
      {leftToDo && (
        <NoticeCard tone="info" testId="officer-left-to-do">
          {leftToDo}
        </NoticeCard>
      )}
      {canManage && (
        <Button
          icon={<AddIcon />}
          onClick={() => push<void>(close => <OfficerFormScreen close={close} />)}
          testId="officer-add"
        >
          Tambah pengurus
        </Button>
      )}
      <Section title="Serah terima berjalan" rows={handovers.map(handoverRow)} />
      <Section title="Riwayat pengurus" rows={ended.map(endedRow)} />
      <Note>Akun masuk dan PIN tiap pengurus diatur di Pengaturan, Akun masuk & PIN.</Note>
    </PageFrame>
  )
}

/**
 * Without rows nothing is drawn, not even the heading. The rows arrive as a ready array, so each
 * must bring its own `key`, as handoverRow and endedRow do.
 */
const Section = ({ title, rows }: { title: string; rows: ReactNode[] }) =>
  rows.length > 0 && (
    <>
      <SectionHeader title={title} />
      <RowGroup>{rows}</RowGroup>
    </>
  )

/**
 * `as const` keeps the values as literals instead of plain strings. chooseAction compares with
 * these same three, so a new entry here needs a branch there.
 */
const officerActions = [
  { value: 'handover', label: 'Ganti dengan serah terima', icon: <SwapIcon />, testId: 'officer-handover' },
  { value: 'edit', label: 'Ubah nama', icon: <EditIcon />, testId: 'officer-edit' },
  { value: 'end', label: 'Selesai menjabat', icon: <EndIcon />, testId: 'officer-end' },
] as const

/**
 * The menu icon and the tap handler are spread in together, so a row never looks as if it could be
 * tapped when it can't.
 */
function ServingRow({ officer, canManage }: { officer: Officer; canManage: boolean }) {
  const { id, name, position, fromOn } = officer
  const endTerm = useAction('officers', 'endTerm', { done: 'Masa jabatan dicatat selesai' })

  // The term ends only after a yes in the dialog; any other answer leaves the officer as is.
  async function confirmAndEnd() {
    const question = `${name} selesai menjabat sebagai ${position} hari ini?`
    const options = { body: 'Namanya tetap ada di riwayat pengurus.', confirmTestId: 'officer-end-ok' }
    if (await confirmDialog(question, 'Selesai menjabat', options)) await endTerm(id)
  }
  // At most one branch runs, as `action` holds one value. If it is none of the three, nothing
  // happens.
  async function chooseAction() {
    const action = await chooseFromSheet(name, officerActions, { subtitle: position })
    if (action === 'handover') await push(() => <HandoverStartScreen officer={officer} />)
    if (action === 'edit') await push<void>(close => <OfficerFormScreen id={id} close={close} />)
    if (action === 'end') await confirmAndEnd()
  }
  return (
    <ListRow
      icon={<PersonIcon />}
      title={name}
      detail={fromOn ? `${position} · sejak ${formatDateLong(fromOn)}` : position}
      {...(canManage && { trailing: <MoreIcon />, onClick: chooseAction })}
      testId={`officer-${id}`}
    />
  )
}

/**
 * The row only tells how far the handover is. Agreeing and finishing are done on the page it
 * opens.
 */
const handoverRow = ({ id, position, from, to, agreed }: Officers['handovers'][number]) => (
  <ListRow
    key={id}
    icon={<ReportIcon />}
    title={`${position}: ${from} ke ${to}`}
    detail={
      agreed.LAMA && agreed.BARU ? 'Sudah disetujui keduanya. Tinggal diselesaikan.' : 'Menunggu persetujuan'
    }
    onClick={() => push<void>(close => <HandoverDetailScreen id={id} close={close} />)}
    testId={`handover-${id}`}
  />
)

/**
 * Dates that are missing are dropped before joining, so an officer with only `toOn` shows that
 * single date without "sampai".
 */
const endedRow = ({ id, name, position, fromOn, toOn }: Officer) => (
  <ListRow
    key={id}
    icon={<HistoryIcon />}
    iconTone="neutral"
    title={name}
    detail={`${position} · ${[fromOn, toOn].filter(Boolean).map(formatDateLong).join(' sampai ')}`}
    wholeDetail
    testId={`officer-old-${id}`}
  />
)
