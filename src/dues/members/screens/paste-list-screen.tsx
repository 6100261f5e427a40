import ReadyIcon from '@mui/icons-material/CheckCircleOutlined'
import ReadIcon from '@mui/icons-material/ChecklistOutlined'
import PasteIcon from '@mui/icons-material/ContentPaste'
import ProblemIcon from '@mui/icons-material/ErrorOutlined'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { readCopiedText } from '../../../page/clipboard'
import { ask, useAction, useAnswer } from '../../../page/door'
import { useTask } from '../../../page/feedback'
import { TextField } from '../../../page/fields/text-field'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { ListRow } from '../../../page/rows/list-row'
import { LongList } from '../../../page/rows/long-list'
import { NoticeCard } from '../../../page/rows/notice-card'
import type { Close } from '../../../page/stack/stack'
import { labelOf } from '../../../shared/labels/label-of'
import { occupancyLabel, pasteProblems } from '../../../shared/labels/members'
import type { PastedList, PastedMemberRow } from '../pasted-list'
import { FirstBilledMonth } from './first-billed-month'

/** The members as the group already has them: a list in a chat. */
export function PasteListScreen({ close }: { close: Close<void> }) {
  const { kind, memberWord, earliestMonth, ...defaults } = useAnswer('members', 'form')
  const [text, setText] = useState('')
  const [list, setList] = useState<PastedList>()
  const [firstBilledMonth, setFirstBilledMonth] = useState(defaults.firstBilledMonth)

  const readList = useTask(async (pasted: string) => setList(await ask('members', 'readPasted', pasted)))
  const paste = async () => {
    const copied = await readCopiedText()
    if (!copied) return
    setText(copied)
    readList(copied)
  }
  const save = useAction('members', 'addPasted', {
    done: ids => `${ids.length} ${memberWord.toLowerCase()} ditambahkan`,
    then: () => close(),
  })

  const ready = list?.rows.filter(({ problems }) => problems.length === 0) ?? []
  return (
    <PageFrame
      title="Tempel daftar dari WA"
      testId="paste-list"
      bottom={
        list && (
          <MainAction
            disabled={ready.length === 0}
            busy={save.busy}
            onClick={() => save(ready, firstBilledMonth)}
            testId="paste-save"
          >
            Simpan {ready.length} baris
          </MainAction>
        )
      }
    >
      <Typography color="textSecondary" sx={{ whiteSpace: 'pre-line' }}>
        {examples[kind]}
      </Typography>
      <TextField label="Daftar" value={text} onChange={setText} lines={5} testId="paste-text" />
      <div style={{ display: 'flex', flexWrap: 'wrap', gap: 8 }}>
        <Button
          variant={list ? 'outlined' : 'contained'}
          startIcon={<PasteIcon />}
          onClick={paste}
          data-testid="paste-clipboard"
        >
          Tempel
        </Button>
        <Button
          variant="outlined"
          startIcon={<ReadIcon />}
          loading={readList.busy}
          onClick={() => readList(text)}
          data-testid="paste-read"
        >
          Baca daftar
        </Button>
      </div>
      {list && (
        <>
          <NoticeCard
            tone={ready.length > 0 && ready.length === list.rows.length ? 'success' : 'warning'}
            title={`${ready.length} baris siap disimpan`}
            testId="paste-summary"
          >
            {leftOut(list, ready.length)}
          </NoticeCard>
          <FirstBilledMonth
            first={earliestMonth}
            value={firstBilledMonth}
            onChange={setFirstBilledMonth}
            testId="paste-first"
          />
          <LongList items={list.rows} keyOf={({ line }) => String(line)} row={showRow} />
        </>
      )}
    </PageFrame>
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
      ...problems.map(problem => labelOf(pasteProblems, problem)),
    ]
      .filter(Boolean)
      .join(' · ')}
    wholeDetail
    testId={`paste-row-${line}`}
  />
)
