/*
 * Lists the branches of a business and records the one that is tapped. The name and the branches
 * come from the branchChoice answer, and a tap sends the branch's id to the chooseBranch action.
 * Nothing is kept in local state.
 */
import StoreIcon from 'icon:storefront'
import { useAction, useAnswer } from '../../page/door'
import { PageFrame } from '../../page/frame/frame'
import { Heading, Text } from '../../page/layout/text'
import { ListRow } from '../../page/rows/list-row'
import { RowGroup } from '../../page/rows/row-group'

/** Before anybody signs in, a phone of a group with several branches says for which one it works. */
export function BranchChoiceScreen() {
  const { businessName, branches } = useAnswer('setup', 'branchChoice')
  // One action serves all rows, so its busy flag disables the whole list while a choice is being
  // stored, and a second branch can't be tapped meanwhile.
  const choose = useAction('setup', 'chooseBranch')
  return (
    <PageFrame title={businessName} maxWidth={560}>
      <Heading size="large">HP ini dipakai di cabang mana?</Heading>
      <Text tone="muted">
        Order, kas, shift, stok, dan laporan di HP ini dicatat untuk cabang yang dipilih.
      </Text>
      <RowGroup>
        {branches.map(({ id, name, code, address }) => (
          <ListRow
            key={id}
            icon={<StoreIcon />}
            title={code ? `${name} (${code})` : name}
            detail={address ?? undefined}
            disabled={choose.busy}
            onClick={() => choose(id)}
            testId={`branch-${code || id}`}
          />
        ))}
      </RowGroup>
    </PageFrame>
  )
}
