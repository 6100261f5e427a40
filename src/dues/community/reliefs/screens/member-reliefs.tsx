/*
 * Shows one member's reliefs as cards, or a note when there are none, and opens the request form
 * on top of the page. It loads nothing itself: the reliefs come in already shaped for this officer
 * by `showRelief`.
 */
import { Button } from '../../../../page/buttons/button'
import { Note } from '../../../../page/layout/text'
import { SectionHeader } from '../../../../page/rows/section-header'
import { push } from '../../../../page/stack/stack'
import type { ShownRelief } from '../answers/relief-pages'
import { ReliefCard } from './relief-card'
import { ReliefFormScreen } from './relief-form'

interface MemberReliefsProps {
  memberId: string
  reliefs: readonly ShownRelief[]
  /**
   * Just shows or hides the button; `requestVivovRelief` checks the right again.
   */
  canRequest: boolean
}

/** The section of a member's page. */
export function MemberReliefs({ memberId, reliefs, canRequest }: MemberReliefsProps) {
  // The form gets `close` from the stack and calls it once the request is through.
  const request = () => push<void>(close => <ReliefFormScreen memberId={memberId} close={close} />)
  return (
    <>
      <SectionHeader
        title="Keringanan"
        trailing={
          canRequest && (
            <Button variant="text" onClick={request} testId="member-relief-add">
              Ajukan
            </Button>
          )
        }
      />
      {reliefs.length === 0 && <Note>Tidak ada keringanan.</Note>}
      {reliefs.map(relief => (
        <ReliefCard key={relief.id} relief={relief} />
      ))}
    </>
  )
}
