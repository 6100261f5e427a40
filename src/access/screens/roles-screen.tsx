/*
 * Lists the roles and leads to the role editor, which is pushed for a tapped row or for the button
 * that adds one. The owner's row has no tap handler, so that role can't be opened from here.
 */
import AddIcon from 'icon:add'
import TuneIcon from 'icon:tune'
import VerifiedUserIcon from 'icon:verified_user'
import { useAnswer } from '../../page/door'
import { FloatingButton } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { ListRow } from '../../page/rows/list-row'
import { RowGroup } from '../../page/rows/row-group'
import { push } from '../../page/stack/stack'
import { RoleEditorScreen } from './role-editor-screen'

/** Every role, and how much it may do. The owner's always has all rights. */
export function RolesScreen() {
  const roles = useAnswer('access', 'roles')
  // Without an id the editor starts a new role. The add button calls this through a function of
  // its own, so the click event doesn't arrive as the id.
  const openRoleEditor = (id?: string) => push<void>(close => <RoleEditorScreen roleId={id} close={close} />)
  return (
    <PageFrame
      title="Peran"
      floating={
        <FloatingButton
          icon={<AddIcon />}
          label="Peran baru"
          onClick={() => openRoleEditor()}
          testId="role-add"
        />
      }
    >
      <RowGroup>
        {roles.map(({ id, name, label, summary, isOwner, isMade }) => (
          <ListRow
            key={id}
            icon={isMade ? <TuneIcon /> : <VerifiedUserIcon />}
            title={label}
            detail={summary}
            onClick={isOwner ? undefined : () => openRoleEditor(id)}
            testId={`role-row-${name}`}
          />
        ))}
      </RowGroup>
    </PageFrame>
  )
}
