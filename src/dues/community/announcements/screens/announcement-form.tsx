/*
 * Collects a draft announcement and its recipients, and sends them off in one action. The draft
 * and the choice of recipients are separate state, joined into a target only at sending. A barrier
 * means that the app can't tell the residents itself: it changes the button, the confirmation and
 * the recipient line, but the announcement is created all the same. After that the detail screen
 * takes the form's place.
 */
import SendIcon from 'icon:send'
import { useState } from 'react'
import { confirmDialog } from '../../../../page/dialogs/dialogs'
import { useAction, useAnswer } from '../../../../page/door'
import { ChoiceChipRow, ManyChoiceChipRow } from '../../../../page/fields/choice-chips'
import { TextField } from '../../../../page/fields/text-field'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import { Note, Text } from '../../../../page/layout/text'
import { SectionHeader } from '../../../../page/rows/section-header'
import { replace } from '../../../../page/stack/stack'
import { announce, emergencyDisclaimer } from '../../../../shared/labels/community'
import type { AnnouncementDraft } from '../announcements'
import { AnnouncementDetailScreen } from './announcement-detail-screen'
import { OnlyByWhatsApp } from './only-by-whatsapp'

/**
 * SEMUA has to stay first: where there are no blocks to choose from, the form offers modes[0]
 * alone.
 */
const modes = [
  { value: 'SEMUA', label: 'Semua' },
  { value: 'BLOK', label: 'Blok tertentu' },
] as const

const confirmEmergency = () =>
  confirmDialog('Kirim DARURAT?', 'Kirim DARURAT', {
    body: `Semua warga penerima melihat pita merah di tautan dan bisa menjawab Saya aman. ${emergencyDisclaimer}`,
    confirmTestId: 'ann-confirm',
  })

/**
 * Asked instead of the dialog above when there is a barrier, since its promise that residents see
 * a red banner would not hold then.
 */
const confirmEmergencyByHand = () =>
  confirmDialog('Kirim DARURAT lewat WhatsApp?', 'Lanjut', {
    body: `Aplikasi tidak mengabari siapa pun. Sesudah ini, kirim sendiri ke warga lewat WhatsApp. ${emergencyDisclaimer}`,
    confirmTestId: 'ann-confirm',
  })

export function AnnouncementForm() {
  const { levels, templates, blocks, recipients, memberWord, barrier } = useAnswer('announcements', 'form')
  // Starts at the first level offered, so the answer must bring at least one: with an empty list
  // this would throw at the first render.
  const [draft, setDraft] = useState<AnnouncementDraft>({ title: '', body: '', level: levels[0].code })
  const [mode, setMode] = useState<'SEMUA' | 'BLOK'>('SEMUA')
  const [chosenBlocks, setChosenBlocks] = useState<string[]>([])
  // Merges into the latest draft. A template is passed in whole, so the draft fields it carries
  // replace what was typed. If no template matches, the argument is undefined and spreading it
  // changes nothing.
  const change = (changes?: Partial<AnnouncementDraft>) => setDraft(draft => ({ ...draft, ...changes }))
  const create = useAction('announcements', 'create', {
    then: id => replace(() => <AnnouncementDetailScreen announcementId={id} justSent />),
  })
  const isEmergency = draft.level === 'DARURAT'
  // With 12 recipients in A, 8 in B and 5 in C, choosing A and C gives 17; with no block chosen it
  // is 0.
  const inChosenBlocks = blocks.reduce(
    (sum, row) => sum + (chosenBlocks.includes(row.block) ? row.recipients : 0),
    0,
  )

  async function send() {
    const confirm = barrier ? confirmEmergencyByHand : confirmEmergency
    // Only an emergency is confirmed. Declining returns before anything is created and leaves the
    // draft as it was.
    if (isEmergency && !(await confirm())) return
    // The copy matters because sort works in place and chosenBlocks is React state. Blocks chosen
    // before switching back to SEMUA stay in the state but are not sent.
    create({ ...draft, target: mode === 'BLOK' ? { mode, blocks: [...chosenBlocks].sort() } : { mode } })
  }

  return (
    <PageFrame
      title="Tulis pengumuman"
      testId="ann-form"
      bottom={
        <MainAction icon={<SendIcon />} busy={create.busy} onClick={send} testId="ann-send">
          {barrier ? 'Lanjut ke WhatsApp' : isEmergency ? 'Kirim DARURAT' : 'Kirim'}
        </MainAction>
      }
    >
      {barrier && <OnlyByWhatsApp barrier={barrier} urgent={isEmergency} testId="ann-barrier" />}
      <SectionHeader title="Templat" />
      <ChoiceChipRow
        label="Templat"
        options={templates.map(({ code, title }) => ({ value: code, label: title }))}
        value={draft.template ?? null}
        onChange={chosen => change(templates.find(({ code }) => code === chosen))}
        testId="ann-tpl"
      />
      <SectionHeader title="Tingkat" />
      <ChoiceChipRow
        label="Tingkat"
        options={levels.map(({ code, label }) => ({ value: code, label }))}
        value={draft.level}
        onChange={level => change({ level })}
        testId="ann-level"
      />
      <TextField
        label="Judul"
        value={draft.title}
        onChange={title => change({ title })}
        maxLength={80}
        testId="ann-title"
      />
      <TextField
        label="Isi"
        value={draft.body}
        onChange={body => change({ body })}
        lines={3}
        maxLength={600}
        testId="ann-body"
      />
      <SectionHeader title="Penerima" />
      <ChoiceChipRow
        label="Penerima"
        options={blocks.length > 0 ? modes : [modes[0]]}
        value={mode}
        onChange={setMode}
        testId="ann-mode"
      />
      {mode === 'BLOK' && (
        <ManyChoiceChipRow
          label="Blok"
          options={blocks.map(({ block }) => ({ value: block, label: `Blok ${block}` }))}
          value={chosenBlocks}
          onChange={setChosenBlocks}
          testId="ann-block"
        />
      )}
      <Text testId="ann-recipients">
        {mode === 'BLOK' ? inChosenBlocks : recipients} {memberWord} {barrier ? 'dituju' : 'menerima'}. Rumah
        kosong tidak ikut.
      </Text>
      {!barrier && <Note>{announce.offlineNote}</Note>}
    </PageFrame>
  )
}
