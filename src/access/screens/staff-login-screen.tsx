/*
 * Draws a row for each officer that the sign-in query offers, and a tap pushes the PIN page for
 * that username onto the page stack. The rows arrive already filtered and sorted, so this screen
 * decides nothing about who may sign in.
 */
import { useAnswer } from '../../page/door'
import { PageFrame } from '../../page/frame/frame'
import { Heading } from '../../page/layout/text'
import { hideMessage } from '../../page/messages/messages'
import { ListRow } from '../../page/rows/list-row'
import { RowGroup } from '../../page/rows/row-group'
import { push } from '../../page/stack/stack'
import { SampleSignInNote } from '../../sample/screens/demo-ribbon'
import { initialOf } from '../../shared/text'
import { PinEntryPage } from './pin-entry-page'

/** Who works on this phone now? Shown whenever nobody is signed in. */
export function StaffLoginScreen() {
  // outletName is undefined unless the group has several store locations; the title is then the
  // group name alone, without the dot.
  const { groupName, outletName, officers } = useAnswer('access', 'signInPage')
  const pick = (username: string) => {
    // The message has to go before the PIN page opens, or the next officer would see it there.
    hideMessage() // "PIN salah" was said to somebody else
    push(close => <PinEntryPage username={username} close={close} />)
  }
  return (
    <PageFrame title={outletName ? `${groupName} · ${outletName}` : groupName} maxWidth={520}>
      <Heading size="large">Siapa yang bertugas?</Heading>
      {officers.length > 0 && (
        <RowGroup>
          {officers.map(({ name, username }) => (
            <ListRow
              key={username}
              icon={initialOf(name)}
              title={name}
              detail={username}
              onClick={() => pick(username)}
              testId={`officer-${username}`}
            />
          ))}
        </RowGroup>
      )}
      <SampleSignInNote />
    </PageFrame>
  )
}
