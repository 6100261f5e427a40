/*
 * Holds a pasted list of members, has it read by the service and shows the result row by row.
 * `usePastedList` owns the state, `PasteField` writes to it and starts readings, and `PastedRows`
 * shows the list that came back. Nothing is read before the first call of `read`; from then on
 * each change of the text or the month asks again.
 */
import ReadIcon from 'icon:checklist'
import PasteIcon from 'icon:content_paste'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { asSentences, lineSign } from '../../../documents/imports/screens/file-summary'
import { Button } from '../../../page/buttons/button'
import { readCopiedText } from '../../../page/clipboard'
import { type Answer, ask } from '../../../page/door'
import { runWithFeedback } from '../../../page/feedback'
import { TextField } from '../../../page/fields/text-field'
import { Inline } from '../../../page/layout/stacks'
import { Text } from '../../../page/layout/text'
import { ListRow } from '../../../page/rows/list-row'
import { LongList } from '../../../page/rows/long-list'
import { NoticeCard } from '../../../page/rows/notice-card'
import { useUnsaved } from '../../../page/stack/layer-place'
import type { MemberKind } from '../../../shared/group-kinds'
import { labelOf } from '../../../shared/labels/label-of'
import { occupancyLabel, pasteProblemMessages } from '../../../shared/labels/members'
import type { ListBefore } from '../lists/list-lines'
import type { PastedMemberRow } from '../lists/pasted-list'

/**
 * `reading` is the number of the reading that the list belongs to. Typing leaves it as it is,
 * which lets `PastedRows` tell a reading that was asked for from one that follows the keyboard.
 */
type ReadList = Answer<'members', 'readPasted'> & { reading: number }

/** A list of members from a chat, and what is understood of it: from the first reading on, of what stands there now. */
export function usePastedList(chosenMonth?: string) {
  // The text and `before` sit in one state because they are sent together, and a text must not be
  // read with what was known of another.
  const [pasted, setPasted] = useState<{ text: string; before?: ListBefore }>({ text: '' })
  // 0 means that no reading was asked for yet.
  const [reading, setReading] = useState(0)
  const [list, setList] = useState<ReadList>()
  const noteChange = useUnsaved<string>() // also of what is pasted with the button, and of the lines that are left

  useEffect(() => {
    if (reading === 0) return
    let isCurrent = true
    runWithFeedback(async () => {
      // The answers may arrive out of order. The clean-up marks the request of an older text or
      // month as no longer current, so a late answer cannot replace a newer list.
      const understood = await ask('members', 'readPasted', pasted.text, pasted.before, chosenMonth)
      if (isCurrent) setList({ ...understood, reading })
    })
    return () => {
      isCurrent = false
    }
  }, [pasted, reading, chosenMonth])

  /** `before` tells of the list that the text is left of. */
  function write(text: string, before?: ListBefore) {
    setPasted({ text, before })
    noteChange('', text)
  }
  function read(text: string, before?: ListBefore) {
    write(text, before)
    // Counts up even when the text is the same, so the summary is scrolled to again.
    setReading(count => count + 1)
  }
  return { ...pasted, write, read, list }
}

interface PasteFieldProps {
  kind: MemberKind
  /** No house of the group stands in a block. */
  hasNoBlocks?: boolean
  pasted: ReturnType<typeof usePastedList>
}

/** Takes a list of members from a chat, and has it read. */
export function PasteField({
  kind,
  hasNoBlocks,
  pasted: { text, before, write, read, list },
}: PasteFieldProps) {
  const paste = async () => {
    const copied = await readCopiedText()
    // An empty clipboard leaves the field as it is. What is pasted counts as a new list, so
    // `before` is not passed on.
    if (copied) read(copied)
  }
  // Emptying the field also forgets `before`, since the next text has nothing to do with the old
  // list; smaller edits keep it. The filled button marks the next step: "Tempel" without text,
  // "Baca daftar" with text but no list yet, and neither once a list was read from the text that
  // stands there.
  return (
    <>
      <Text tone="muted">
        {examples[kind]}
        {hasNoBlocks && '\nTanpa blok: "Pak Budi No 12".'}
      </Text>
      <TextField
        label="Daftar"
        value={text}
        onChange={next => write(next, next === '' ? undefined : before)}
        lines={5}
        testId="paste-text"
      />
      <Inline>
        <Button
          variant={text ? 'outlined' : 'filled'}
          icon={<PasteIcon />}
          onClick={paste}
          testId="paste-clipboard"
        >
          Tempel
        </Button>
        <Button
          variant={text && !list ? 'filled' : 'outlined'}
          icon={<ReadIcon />}
          onClick={() => read(text, before)}
          testId="paste-read"
        >
          Baca daftar
        </Button>
      </Inline>
    </>
  )
}

/** What was understood. The children, what is still to be said before saving, stand above the long list. */
export function PastedRows({ list, children }: { list: ReadList; children: ReactNode }) {
  const { rows, ready, reading } = list
  const summary = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: not while somebody types
  useEffect(() => {
    // Runs when the rows first appear and whenever the number of the reading changes. If it ran
    // for every new list, the page would jump away from the field at each edit.
    summary.current?.scrollIntoView({ block: 'center' }) // gives a promise in newer browsers, which is no clean-up
  }, [reading])
  // The summary is a success only with at least one ready row and no problem in any row. The line
  // number is the key of a row, as names and codes may be missing or occur twice.
  return (
    <>
      <div ref={summary}>
        <NoticeCard
          tone={ready > 0 && rows.every(({ problems }) => problems.length === 0) ? 'success' : 'warning'}
          title={`${ready} baris siap disimpan`}
          testId="paste-summary"
        >
          {leftOut(list)}
        </NoticeCard>
      </div>
      {children}
      <LongList items={rows} keyOf={({ line }) => String(line)} row={showRow} />
    </>
  )
}

const examples = {
  RUMAH: 'Satu warga per baris, mis.\n"1. Pak Budi C-12 0812 3456 7890".\nTulis "kosong" untuk rumah kosong.',
  ORANG: 'Satu anggota per baris, mis.\n"Siti Rahma 0812 3456 7890".',
}

function leftOut({ rows, skipped }: ReadList): string {
  const unclear = rows.filter(({ problems }) => problems.length > 0).length
  const known = rows.filter(({ isSkipped }) => isSkipped).length
  return [
    unclear > 0 && `${unclear} baris perlu diperiksa, tidak ikut disimpan`,
    known > 0 && `${known} baris sudah terdaftar, dilewati`,
    skipped.length > 0 && `baris ${skipped.join(', ')} dilewati`,
  ]
    .filter(Boolean)
    .join('. ')
}

/**
 * Only a name that is null or undefined gives "Nama belum diisi". A missing code, phone or
 * occupancy simply drops out of its line.
 */
const showRow = ({
  line,
  code,
  name,
  phone,
  occupancy,
  problems,
  notes = [],
  isSkipped,
}: PastedMemberRow) => (
  <ListRow
    {...lineSign(problems.length > 0, isSkipped)}
    title={[code, name ?? 'Nama belum diisi'].filter(Boolean).join(' · ')}
    detail={[
      phone,
      occupancy && occupancyLabel(occupancy),
      asSentences([...problems.map(problem => labelOf(pasteProblemMessages, problem)), ...notes]),
    ]
      .filter(Boolean)
      .join(' · ')}
    wholeDetail
    testId={`paste-row-${line}`}
  />
)
