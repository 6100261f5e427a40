/*
 * Guides a move from another application as a series of cards, one for each step that the
 * 'migrationSteps' answer lists. A card starts the common import flow with its step's key as the
 * purpose and marks it as a migration step. The order of the steps is advice in the text: nothing
 * here locks a later card until an earlier one is done.
 */
import DoneIcon from 'icon:check_circle'
import UploadIcon from 'icon:upload'
import { Button } from '../../../page/buttons/button'
import { type Answer, useAnswer } from '../../../page/door'
import { PageFrame } from '../../../page/frame/frame'
import { Card, Inline } from '../../../page/layout/stacks'
import { Heading, Note, Text } from '../../../page/layout/text'
import { StatusChip } from '../../../page/rows/status-chip'
import { useImportFlow } from './import-flow'
import { NoAccess } from './parts'

/**
 * Also read by the import page, so the row that leads here and this screen's title say the same.
 */
export const movingOver = {
  title: 'Pindah dari aplikasi lain',
  text: 'Ekspor data dari aplikasi lama ke Excel atau CSV, lalu pilih filenya di sini.',
}

export function ImportMigrationScreen() {
  const steps = useAnswer('imports', 'migrationSteps')
  return (
    <PageFrame title={movingOver.title} testId="migration-list">
      <Text>{movingOver.text}</Text>
      <Note>
        Kolom dikenali otomatis. Bila ada yang belum cocok, Anda memasangkannya sendiri sebelum pratinjau.
        Data yang sama tidak tercatat dua kali.
      </Note>
      {steps.map(step => (
        <StepCard key={step.key} step={step} />
      ))}
      <Note>
        File dibaca di HP ini saja dan tidak dikirim ke mana pun. Urutan yang disarankan: produk, lalu
        pelanggan, lalu saldo piutang.
      </Note>
    </PageFrame>
  )
}

function StepCard({ step }: { step: Answer<'imports', 'migrationSteps'>[number] }) {
  const { key, title, description, noun, importedRows, allowed } = step
  // A hook can't be called inside the map over the steps, so each step is a component with its own
  // flow and its own busy state.
  const start = useImportFlow(key, { isMigrationStep: true })
  // Compared with undefined, not tested for truth: a step that imported 0 rows still counts as
  // done.
  const isDone = importedRows !== undefined
  return (
    <Card testId={`migration-step-${key}`}>
      <Inline>
        <Heading size="small">{title}</Heading>
        {isDone && <StatusChip tone="success" icon={<DoneIcon />} label="Selesai" />}
      </Inline>
      <Note>{description}</Note>
      {isDone && (
        <Text tone="success" strong testId={`migration-done-${key}`}>
          Sudah diimpor: {importedRows} {noun}.
        </Text>
      )}
      {!allowed && <NoAccess />}
      <Button
        icon={<UploadIcon />}
        disabled={!allowed}
        busy={start.busy}
        onClick={start}
        testId={`migration-pick-${key}`}
      >
        {isDone ? 'Pilih file lagi' : 'Pilih file'}
      </Button>
    </Card>
  )
}
