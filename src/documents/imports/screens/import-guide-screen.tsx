/*
 * Explains how to prepare a file: the steps, the template columns of one kind of import, the rules
 * and the common mistakes. Only the column part depends on the chosen kind, which starts as the
 * one the caller passed and changes through the chips. Kinds and columns come from the 'offered'
 * answer, while the other texts are shared constants.
 */
import RuleIcon from 'icon:check_circle'
import ErrorIcon from 'icon:error'
import { useState } from 'react'
import { type Answer, useAnswer } from '../../../page/door'
import { ChoiceChipRow } from '../../../page/fields/choice-chips'
import { PageFrame } from '../../../page/frame/frame'
import { Card, Inline } from '../../../page/layout/stacks'
import { Note, Text } from '../../../page/layout/text'
import { ListRow } from '../../../page/rows/list-row'
import { RowBlock, RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { StatusChip } from '../../../page/rows/status-chip'
import { importCommonProblems, importGuideRules, importGuideSteps } from '../../../shared/labels/import-guide'
import type { ImportKind } from '../answers/offered-imports'
import { GuideLine } from './parts'

/**
 * Taken from the answer itself, so a change to what is offered shows up here as a type error
 * instead of at run time.
 */
export type OfferedImport = Answer<'imports', 'offered'>[number]

export function ImportGuideScreen({ initial }: { initial: ImportKind }) {
  const offered = useAnswer('imports', 'offered')
  const [chosen, choose] = useState(initial)
  // The assertion needs an initial kind that is among the offered ones. The chips can't break
  // this, since their options are made from the same list.
  const { description, columns } = offered.find(({ kind }) => kind === chosen)!
  // Steps are numbered from 1, though the index starts at 0. Steps, rules and problems use their
  // own text as the React key, so two equal texts in one list would clash.
  return (
    <PageFrame title="Panduan impor" testId="import-guide-list">
      <SectionHeader title="Langkah" />
      <Card>
        {importGuideSteps.map((step, index) => (
          <GuideLine key={step} sign={index + 1}>
            {step}
          </GuideLine>
        ))}
      </Card>

      <SectionHeader title="Kolom di templat" />
      <ChoiceChipRow
        options={offered.map(({ kind, label }) => ({ value: kind, label }))}
        value={chosen}
        onChange={choose}
        testId="guide-kind"
      />
      <Note>{description}</Note>
      <RowGroup>
        {columns.map(({ key, required, hint, example, note }) => (
          <RowBlock key={key} testId={`guide-col-${key}`}>
            <Inline>
              <Text size="code" strong>
                {key}
              </Text>
              <StatusChip tone={required ? 'error' : 'neutral'} label={required ? 'Wajib' : 'Opsional'} />
            </Inline>
            <Text>
              {hint} · contoh: {example}
            </Text>
            {note && <Note>{note}</Note>}
          </RowBlock>
        ))}
      </RowGroup>

      <SectionHeader title="Aturan" />
      <Card>
        {importGuideRules.map(rule => (
          <GuideLine key={rule} sign={<RuleIcon />}>
            {rule}
          </GuideLine>
        ))}
      </Card>

      <SectionHeader title="Kesalahan umum & cara memperbaiki" />
      <RowGroup>
        {importCommonProblems.map(({ problem, fix }) => (
          <ListRow
            key={problem}
            icon={<ErrorIcon />}
            iconTone="error"
            title={problem}
            titleTone="strong"
            detail={fix}
            wholeDetail
          />
        ))}
      </RowGroup>
    </PageFrame>
  )
}
