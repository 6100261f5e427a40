import { useAction, useAnswer } from '../../../../page/door'
import { ManyChoiceChipRow } from '../../../../page/fields/choice-chips'
import { PageFrame } from '../../../../page/frame/frame'
import { Stack } from '../../../../page/layout/stacks'
import { Note, Text } from '../../../../page/layout/text'
import { EmptyStateText } from '../../../../page/rows/empty-state'
import { SectionHeader } from '../../../../page/rows/section-header'
import { noBlocksNote } from '../../../../shared/labels/cashbook'
import type { CollectorEntry } from '../collectors'

/** Which collector serves which blocks. */
export function CollectorBlocksScreen() {
  const { collectors, blocks } = useAnswer('cashbook', 'collectorBlocks')
  return (
    <PageFrame title="Blok tugas penagih">
      <Text tone="muted">
        Penagih hanya melihat nama dan nomor HP warga di blok tugasnya, dan hanya menerima tunai. Tambah
        penagih di Akun masuk & PIN dengan peran Penagih.
      </Text>
      {collectors.length === 0 && <EmptyStateText text="Belum ada penagih." />}
      {collectors.map(collector => (
        <BlocksOfCollector key={collector.userId} collector={collector} offered={blocks} />
      ))}
    </PageFrame>
  )
}

interface BlocksOfCollectorProps {
  collector: CollectorEntry
  offered: readonly string[]
}

function BlocksOfCollector({ collector, offered }: BlocksOfCollectorProps) {
  const { userId, name, blocks } = collector
  const setBlock = useAction('cashbook', 'setCollectorBlock')
  // A block whose houses are gone must still be there to be taken away.
  const options = [...new Set([...offered, ...blocks])]
  const change = (chosen: string[], block: string) =>
    setBlock.everyTime(userId, block, chosen.includes(block))
  return (
    <Stack gap="small">
      <SectionHeader title={name} />
      <Note testId={`collector-note-${userId}`}>
        {blocks.length > 0 ? `Blok ${blocks.join(', ')}` : noBlocksNote}
      </Note>
      <ManyChoiceChipRow
        label={`Blok tugas ${name}`}
        options={options.map(block => ({ value: block, label: `Blok ${block}` }))}
        value={blocks}
        onChange={change}
        testId={`collector-${userId}`}
      />
    </Stack>
  )
}
