/*
 * Lists the collectors with their blocks and, for a viewer who may change them, a row of chips to
 * give or take blocks. One answer brings the collectors, the blocks on offer and the viewer's
 * right to change them. CollectorBlocks only displays; the chips are handed to it as children, so
 * a viewer without the right gets the same list without them. Each tap sends one block for one
 * collector, not the whole selection.
 */
import type { ReactNode } from 'react'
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
  // Here canChange only decides what is shown; setCollectorBlocks checks the right again before it
  // stores anything.
  const { collectors, blocks, takesQris, canChange } = useAnswer('cashbook', 'collectorBlocks')
  return (
    <PageFrame title="Blok tugas penagih">
      <Text tone="muted">
        Penagih hanya melihat nama dan nomor HP warga di blok tugasnya, dan hanya menerima tunai
        {takesQris && ' dan QRIS'}.{' '}
        {canChange
          ? 'Tambah penagih di Akun masuk & PIN dengan peran Penagih.'
          : 'Pemilik akun yang mengatur bloknya.'}
      </Text>
      {collectors.length === 0 && <EmptyStateText text="Belum ada penagih." />}
      {collectors.map(collector => (
        <CollectorBlocks key={collector.userId} collector={collector}>
          {canChange && <BlockChoice collector={collector} offered={blocks} />}
        </CollectorBlocks>
      ))}
    </PageFrame>
  )
}

interface CollectorBlocksProps {
  collector: CollectorEntry
  /** The way to change them. */
  children: ReactNode
}

const CollectorBlocks = ({ collector: { userId, name, blocks }, children }: CollectorBlocksProps) => (
  <Stack gap="small">
    <SectionHeader title={name} />
    <Note testId={`collector-note-${userId}`}>
      {blocks.length > 0 ? `Blok ${blocks.join(', ')}` : noBlocksNote}
    </Note>
    {children}
  </Stack>
)

interface BlockChoiceProps {
  collector: CollectorEntry
  /**
   * Blocks found among the members. One that the collector still has may be missing here, so
   * BlockChoice joins both lists: A and B on offer with C held gives A, B, C.
   */
  offered: readonly string[]
}

function BlockChoice({ collector: { userId, name, blocks }, offered }: BlockChoiceProps) {
  const setBlock = useAction('cashbook', 'setCollectorBlock')
  // A block whose houses are gone must still be there to be taken away.
  const options = [...new Set([...offered, ...blocks])]
  // Whether the tapped block is among the chosen ones tells giving from taking: with A held, a tap
  // on B gives A, B and sends true for B; a tap on A leaves nothing and sends false for A.
  const change = (chosen: string[], block: string) =>
    setBlock.everyTime(userId, block, chosen.includes(block))
  return (
    <ManyChoiceChipRow
      label={`Blok tugas ${name}`}
      options={options.map(block => ({ value: block, label: `Blok ${block}` }))}
      value={blocks}
      onChange={change}
      testId={`collector-${userId}`}
    />
  )
}
