import { AppError } from '../../../shared/errors'
import { closingWords } from '../../../shared/labels/closings'
import { closingIsSentForReview, type VivovClosing } from '../closings'
import { shortFingerprint } from '../fingerprint'

export type ClosingStage = 'draft' | 'sent' | 'checked' | 'published'

/** How far a closing has come; one that nobody has begun is a draft. */
export const closingState = (closing: VivovClosing | undefined) => ({
  stage: stageOf(closing),
  fingerprint: shortFingerprint(closing?.textHash ?? null),
})

function stageOf(closing: VivovClosing | undefined): ClosingStage {
  if (closing?.status === 'TERBIT') return 'published'
  if (closing?.status === 'DIPERIKSA') return 'checked'
  return closing && closingIsSentForReview(closing) ? 'sent' : 'draft'
}

/** What a card that leads to the closing says of it: nothing while nobody but the treasurer has to do with it. */
export function closingNews(closing: VivovClosing | undefined): string | undefined {
  const stage = stageOf(closing)
  if (stage === 'sent' || stage === 'checked') return closingWords[stage]
  if (closing?.work.isRecalled) return closingWords.isRecalled
  return closing?.work.fixNote ? closingWords.fixWanted : undefined
}

/** Why there is no report stands in its place, and the rest of the page stays. */
export function orRefusal<Shown>(load: () => Shown): { shown?: Shown; refusal?: string } {
  try {
    return { shown: load() }
  } catch (error) {
    if (error instanceof AppError) return { refusal: error.message }
    throw error
  }
}
