/*
 * Shows the members of the group under a search field, with a switch for those who moved or
 * stopped. The search, the month and the switch go straight into the 'tab' question, so the answer
 * decides who is listed and nothing is filtered here. Blocks are drawn as a board with a choice of
 * month, members as a long list, and the empty state looks at the blocks first and at the members
 * if there are none. The buttons and rows push further screens onto the stack.
 */
import AddIcon from 'icon:add'
import ClassesIcon from 'icon:category'
import PersonsIcon from 'icon:groups'
import HousesIcon from 'icon:holiday_village'
import ReliefIcon from 'icon:volunteer_activism'
import { useState } from 'react'
import { ActionRow, Button } from '../../../page/buttons/button'
import { type Answer, useAnswer } from '../../../page/door'
import { ChipLine, FilterChip } from '../../../page/fields/choice-chips'
import { MonthChips } from '../../../page/fields/dates/month-chips'
import { SearchField } from '../../../page/fields/search-field'
import { PageFrame } from '../../../page/frame/frame'
import { EmptyState } from '../../../page/rows/empty-state'
import { ListRow } from '../../../page/rows/list-row'
import { LongList } from '../../../page/rows/long-list'
import { push } from '../../../page/stack/stack'
import { memberStatusLabel } from '../../../shared/labels/members'
import { addMonthsToKey } from '../../../shared/periods'
import { ReliefsScreen } from '../../community/reliefs/screens/reliefs-screen'
import { showAddMembersMenu } from './add-members'
import { HouseBoard } from './house-board'
import { MemberClassesScreen } from './member-classes-screen'
import { MemberDetailScreen } from './member-detail-screen'
import { MemberImportButton } from './member-import-screen'

/** The home's tab of the members: how each stands with the month, and the way to everything about them. */
export function MembersTab() {
  const [search, setSearch] = useState('')
  // Undefined until a month is chosen. The question is then asked without one, and the chips mark
  // the `currentMonth` of the answer.
  const [month, setMonth] = useState<string>()
  const [showAll, setShowAll] = useState(false)
  const answer = useAnswer('members', 'tab', { search, month, showAll })
  const { memberKind, memberWord, currentMonth, canManage, blocks, members, waitingReliefs } = answer
  const isHouse = memberKind === 'RUMAH'
  // Used by the button on top and by the one in the empty state, so both open the same menu.
  const add = () => showAddMembersMenu(memberKind, memberWord)
  // The month chips start two months back and count three, so in March they offer January to
  // March. The empty state needs a list of length 0: if the answer had neither blocks nor members,
  // the comparison would be with undefined and nothing would show. After a search without a match
  // it offers no adding or import, because the group itself may well have members. The space in
  // "(3 menunggu)" is a non-breaking one, which keeps the number and its word on one line.
  return (
    <PageFrame
      header={null}
      testId="members-list"
      top={
        <SearchField
          label={isHouse ? 'Cari nomor rumah, nama, atau HP' : 'Cari nama atau HP'}
          value={search}
          onChange={setSearch}
          testId="members-search"
        />
      }
    >
      <ActionRow>
        {canManage && (
          <Button icon={<AddIcon />} onClick={add} testId="members-add">
            Tambah {memberWord.toLowerCase()}
          </Button>
        )}
        <Button icon={<ReliefIcon />} onClick={() => push(() => <ReliefsScreen />)} testId="members-reliefs">
          {waitingReliefs > 0 ? `Keringanan (${waitingReliefs}\u00a0menunggu)` : 'Keringanan'}
        </Button>
        <Button
          icon={<ClassesIcon />}
          onClick={() => push(() => <MemberClassesScreen />)}
          testId="members-classes"
        >
          Golongan
        </Button>
      </ActionRow>
      <FilterChip
        label="Tampilkan yang pindah / berhenti"
        value={showAll}
        onChange={setShowAll}
        testId="members-all"
      />
      {blocks && (
        <ChipLine>
          <MonthChips
            label="Bulan"
            value={month ?? currentMonth}
            onChange={setMonth}
            first={addMonthsToKey(currentMonth, -2)}
            count={3}
            testId="board-month"
          />
        </ChipLine>
      )}
      {blocks && blocks.length > 0 && <HouseBoard blocks={blocks} />}
      {members && members.length > 0 && <MemberList members={members} />}
      {(blocks ?? members)?.length === 0 && (
        <EmptyState
          icon={isHouse ? <HousesIcon /> : <PersonsIcon />}
          text={search.trim() ? 'Tidak ada yang cocok.' : emptyTexts[memberKind]}
          testId="members-empty"
        >
          {canManage && !search.trim() && (
            <Button variant="filled" icon={<AddIcon />} onClick={add} testId="members-empty-add">
              Tambah
            </Button>
          )}
          {canManage && !search.trim() && <MemberImportButton />}
        </EmptyState>
      )}
    </PageFrame>
  )
}

/**
 * Keyed by `memberKind`, and shown only while the search is blank. Another kind of member needs
 * its own text here.
 */
const emptyTexts = {
  RUMAH: 'Belum ada rumah. Tambah per blok sekaligus, tempel daftar dari grup WA, atau impor dari Excel.',
  ORANG: 'Belum ada anggota. Tambah satu per satu, tempel daftar dari grup WA, atau impor dari Excel.',
}

/**
 * Taken from the answer itself, so it follows the shape of the service. `NonNullable` is needed
 * because the answer may come without members.
 */
type ListedMember = NonNullable<Answer<'members', 'tab'>['members']>[number]

/**
 * The icon has room for a short code: up to four characters stand whole, as "C-12", and of a
 * longer one the last three are kept, so "AB-123" gives "123". Without a name the code becomes the
 * title. The status is named only when it is not AKTIF, since the false it gives otherwise is
 * filtered out of the detail.
 */
const MemberList = ({ members }: { members: readonly ListedMember[] }) => (
  <LongList
    items={members}
    keyOf={({ id }) => id}
    row={({ id, code, name, className, status }) => (
      <ListRow
        icon={code.length > 4 ? code.slice(-3) : code}
        title={name || code}
        detail={[code, className, status !== 'AKTIF' && memberStatusLabel(status)]
          .filter(Boolean)
          .join(' · ')}
        onClick={() => push(() => <MemberDetailScreen memberId={id} />)}
        testId={`member-${code}`}
      />
    )}
  />
)
