import ReadyIcon from 'icon:check_circle'
import ReadIcon from 'icon:checklist'
import PasteIcon from 'icon:content_paste'
import ProblemIcon from 'icon:error'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { Button } from '../../../page/buttons/button'
import { readCopiedText } from '../../../page/clipboard'
import { ask } from '../../../page/door'
import { useTask } from '../../../page/feedback'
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
import type { PastedList, PastedMemberRow } from '../pasted-list'

/** A list of members from a chat, and what was understood of it when it was last read. */
export function usePastedList() {
  const [text, setText] = useState('')
  const noteChange = useUnsaved<string>() // also of what is pasted with the button, and of the lines that are left
  const change = (next: string) => {
    setText(next)
    noteChange('', next)
  }
  const [understood, setUnderstood] = useState<{ list: PastedList; text: string }>()
  const read = useTask(async (pasted: string) => {
    change(pasted)
    setUnderstood({ list: await ask('members', 'readPasted', pasted), text: pasted })
  })

  /** The lines that are still to be saved once the ready rows are; what was mended meanwhile is among them. */
  function linesLeft(): string {
    if (!understood) return text
    const lines = linesOf(understood.text)
    const { list } = understood
    const done = new Set(
      [...readyRows(list).map(({ line }) => line), ...list.skipped].map(line => lines[line - 1]),
    )
    return linesOf(text)
      .filter(line => line.trim() !== '' && !done.has(line))
      .join('\n')
  }
  return { text, change, read, list: understood?.list, linesLeft }
}

const linesOf = (text: string): string[] => text.split(/\r\n|\r|\n/)

interface PasteFieldProps {
  kind: MemberKind
  pasted: ReturnType<typeof usePastedList>
}

/** Takes a list of members from a chat, and has it read. */
export function PasteField({ kind, pasted: { text, change, read, list } }: PasteFieldProps) {
  const paste = async () => {
    const copied = await readCopiedText()
    if (copied) read(copied)
  }
  return (
    <>
      <Text tone="muted">{examples[kind]}</Text>
      <TextField label="Daftar" value={text} onChange={change} lines={5} testId="paste-text" />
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
          busy={read.busy}
          onClick={() => read(text)}
          testId="paste-read"
        >
          Baca daftar
        </Button>
      </Inline>
    </>
  )
}

export const readyRows = (list: PastedList | undefined): PastedMemberRow[] =>
  list?.rows.filter(({ problems }) => problems.length === 0) ?? []

/** What was understood. The children, what is still to be said before saving, stand above the long list. */
export function PastedRows({ list, children }: { list: PastedList; children: ReactNode }) {
  const ready = readyRows(list).length
  const summary = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: for each list that was read
  useEffect(() => {
    summary.current?.scrollIntoView({ block: 'center' }) // gives a promise in newer browsers, which is no clean-up
  }, [list])
  return (
    <>
      <div ref={summary}>
        <NoticeCard
          tone={ready > 0 && ready === list.rows.length ? 'success' : 'warning'}
          title={`${ready} baris siap disimpan`}
          testId="paste-summary"
        >
          {leftOut(list, ready)}
        </NoticeCard>
      </div>
      {children}
      <LongList items={list.rows} keyOf={({ line }) => String(line)} row={showRow} />
    </>
  )
}

const examples = {
  RUMAH: 'Satu warga per baris, mis.\n"1. Pak Budi C-12 0812 3456 7890".\nTulis "kosong" untuk rumah kosong.',
  ORANG: 'Satu anggota per baris, mis.\n"Siti Rahma 0812 3456 7890".',
}

function leftOut({ rows, skipped }: PastedList, ready: number): string {
  const unclear = rows.length - ready
  return [
    unclear > 0 && `${unclear} baris perlu diperiksa, tidak ikut disimpan`,
    skipped.length > 0 && `baris ${skipped.join(', ')} dilewati`,
  ]
    .filter(Boolean)
    .join('. ')
}

const showRow = ({ line, code, name, phone, occupancy, problems }: PastedMemberRow) => (
  <ListRow
    icon={problems.length > 0 ? <ProblemIcon /> : <ReadyIcon />}
    iconTone={problems.length > 0 ? 'error' : 'success'}
    title={[code, name ?? 'Nama belum diisi'].filter(Boolean).join(' · ')}
    detail={[
      phone,
      occupancy && occupancyLabel(occupancy),
      ...problems.map(problem => labelOf(pasteProblemMessages, problem)),
    ]
      .filter(Boolean)
      .join(' · ')}
    wholeDetail
    testId={`paste-row-${line}`}
  />
)
