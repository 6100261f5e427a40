/*
 * Shows who won a round's draw, in large type with a note on when and by whom it was shown. It
 * only reads the `drawWinner` answer: it draws nothing, and its button closes the page without a
 * result.
 */
import { useState } from 'react'
import { useAnswer } from '../../../page/door'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Note, Text } from '../../../page/layout/text'
import type { Close } from '../../../page/stack/stack'
import { padTwo } from '../../../shared/dates'
import { arisanTexts, slotLabel } from '../../../shared/labels/arisan'
import styles from './draw-winner-page.module.css'

/** Held up for everybody in the room. */
export function DrawWinnerPage({ roundId, close }: { roundId: string; close: Close<void> }) {
  const { title, candidates, winner, officer, isPublic } = useAnswer('arisan', 'drawWinner', roundId)
  // The initialiser runs only on the first render, so the time in the note stands still: a page
  // opened at 19.05 still says so after a later render.
  const [now] = useState(() => new Date())
  // The name goes in through a function because a plain replacement string gives `$` sequences a
  // special meaning. The time holds only digits and a point, so it needs none.
  const note = arisanTexts.drawNote
    .replace('{jam}', `${padTwo(now.getHours())}.${padTwo(now.getMinutes())}`)
    .replace('{nama}', () => officer)
  return (
    <PageFrame
      title={title}
      bottom={
        <MainAction onClick={() => close()} testId="draw-done">
          Selesai
        </MainAction>
      }
    >
      <div className={styles.stage}>
        <Text centered>Ikut kocok: {candidates} nomor</Text>
        <div className={styles.winner} data-testid="draw-winner">
          <strong>{winner?.names}</strong>
          {winner && slotLabel(winner.no)}
        </div>
        <Note centered>
          {note}
          {isPublic && arisanTexts.drawIsPublic}
        </Note>
      </div>
    </PageFrame>
  )
}
