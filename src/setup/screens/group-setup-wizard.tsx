/*
 * Gathers address, fees, houses, first month and due day for a group on one page and sends them in
 * a single setUp call. The setupForm answer decides which sections appear and how they start out;
 * each section then edits its own piece of local state. From these pieces the page derives the
 * fees to send, the fees that will be billed and the number of houses, which steer the texts at
 * the bottom. After saving, it drafts bills, may ask about applying the fees, and closes.
 */
import CheckIcon from 'icon:check'
import QrCodeIcon from 'icon:qr_code_2'
import { type ReactNode, useState } from 'react'
import { draftBills } from '../../dues/bills/screens/draft-bills'
import { ApplyFeesDialog } from '../../dues/members/screens/apply-fees-dialog'
import { LaterFees } from '../../dues/members/screens/first-billed-month'
import { PaymentSettingsScreen } from '../../group/screens/payment-settings-screen'
import { useAction, useAnswer } from '../../page/door'
import { MonthChips } from '../../page/fields/dates/month-chips'
import { Stepper } from '../../page/fields/stepper'
import { TextField } from '../../page/fields/text-field'
import { MainAction } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { Stack } from '../../page/layout/stacks'
import { Note, Text } from '../../page/layout/text'
import { ListRow } from '../../page/rows/list-row'
import { RowGroup } from '../../page/rows/row-group'
import { SectionHeader } from '../../page/rows/section-header'
import { type Close, push } from '../../page/stack/stack'
import { isTurn } from '../../shared/fee-cycles'
import { groupKindEntry } from '../../shared/group-kinds'
import { dataNote } from '../../shared/labels/group'
import { formatPeriodLabel } from '../../shared/periods'
import { kindIcons } from './group-kind-cards'
import { countHouses, SetupBlocks, type TypedBlock, typedRanges } from './setup-blocks'
import { chosenFees, firstFeeChoices, SetupFees } from './setup-fees'
import { noPlace, placeText, SetupPlace } from './setup-place'

/** All that a new group needs before its first bills, on one page. Nothing is stored until it is saved. */
export function GroupSetupWizard({ close }: { close: Close<void> }) {
  // The hook runs on each render, but only its first answer is kept. A newer one could otherwise
  // change the templates under choices already made, or the month that startMonth is compared
  // with.
  const [offer] = useState(useAnswer('setup', 'setupForm')) // as it was when the page opened
  const { kind, groupName, firstClass, templates } = offer
  const { memberKind, label, subtitle, words } = groupKindEntry(kind)
  const hasHouses = memberKind === 'RUMAH'
  const members = hasHouses ? 'rumah' : 'anggota'
  // A group with members isn't new even on its first set-up. It then gets no suggested block, and
  // saving without new houses just answers "Tersimpan".
  const isNew = offer.isFirst && !offer.hasMembers
  const [address, setAddress] = useState('')
  const [where, setWhere] = useState(noPlace)
  // Only the default class is priced here; the names of the others are merely passed on to the
  // section. Every mandatory template needs an entry in this state, as billed reads
  // fees[code].chosen without a check.
  const [fees, setFees] = useState(() => firstFeeChoices(templates, firstClass.code))
  const [blocks, setBlocks] = useState<TypedBlock[]>(
    hasHouses && isNew ? [{ block: 'A', first: '1', last: '10' }] : [],
  )
  // Starts at the offered month, which also serves below to tell whether the officer has moved it.
  const [startMonth, setStartMonth] = useState(offer.startMonth)
  const [dueDay, setDueDay] = useState(offer.dueDay)
  // Stays at zero for groups without houses: their blocks start empty and the section to edit them
  // isn't shown.
  const houses = countHouses(blocks)
  // These are sent on saving, whether mandatory or not; billed below counts just the mandatory
  // ones, plus the fees that are billed already.
  const newFees = chosenFees(templates, firstClass.code, fees)
  // Most arisans and mosques have none.
  const billed = [
    ...offer.billedFees,
    ...templates.filter(({ code, mandatory }) => mandatory && fees[code].chosen),
  ]
  // Decides whether the month and due day can be edited. When they can't, save still sends the
  // offered values.
  const isBilled = billed.length > 0

  // The bills are drafted before the dialog opens, and the page closes only after the dialog is
  // done. The dialog is skipped on a first set-up, because runVivovSetup then applies the chosen
  // fees to members itself; later it leaves that to the officer.
  const setUp = useAction('setup', 'setUp', {
    done: ids => {
      if (!isNew && ids.length === 0) return 'Tersimpan'
      return hasHouses
        ? `${ids.length} rumah siap. Isi nama warga kapan saja.`
        : `Kelompok siap. Tambah anggota dari tab ${words.payer}.`
    },
    then: async () => {
      draftBills()
      if (!offer.isFirst && newFees.length > 0) await push<void>(leave => <ApplyFeesDialog close={leave} />)
      close()
    },
  })
  // Sends the whole state each time. The due day stays within the 1 to 28 that runVivovSetup
  // accepts, as the stepper has the same limits.
  const save = () =>
    setUp({
      address,
      area: placeText(where),
      fees: newFees,
      houses: typedRanges(blocks),
      startMonth,
      dueDay,
    })

  // Sections that don't apply become false and are filtered out before numbering, so the numbers
  // have no gaps. For a group without houses that takes fees and may set payments, payments come
  // fourth when something is billed, and third when nothing is. Titles also serve as keys and must
  // differ.
  const sections: { title: string; content: ReactNode }[] = [
    {
      title: 'Alamat',
      content: (
        <>
          <TextField
            label="Alamat (boleh nanti)"
            hint="mis. Jl. Melati"
            value={address}
            onChange={setAddress}
            capitalize="words"
            testId="setup-address"
          />
          <SetupPlace value={where} onChange={setWhere} listsVillages={offer.listsVillages} />
        </>
      ),
    },
    // An arisan that has made a fee of its own isn't told that it has none.
    (offer.takesFees || !isBilled) && {
      title: 'Jenis vivov',
      content: offer.takesFees ? (
        <SetupFees
          templates={templates}
          className={firstClass.name}
          otherClasses={offer.otherClasses}
          value={fees}
          onChange={setFees}
        />
      ) : (
        <Text>Arisan tidak memakai vivov rutin. Setoran diatur per putaran arisan.</Text>
      ),
    },
    hasHouses && {
      title: 'Rumah per blok',
      content: <SetupBlocks hasMembers={offer.hasMembers} value={blocks} onChange={setBlocks} />,
    },
    isBilled && {
      title: 'Mulai ditagih',
      content: (
        <>
          <MonthChips
            label="Mulai ditagih"
            first={offer.earliestMonth}
            count={offer.monthCount}
            value={startMonth}
            onChange={setStartMonth}
            testId="setup-first"
          />
          <Stepper
            label="Jatuh tempo tiap tanggal"
            value={dueDay}
            onChange={setDueDay}
            min={1}
            max={28}
            testId="setup-day"
          />
        </>
      ),
    },
    offer.maySetPayments && {
      title: 'Rekening & QRIS',
      content: (
        <RowGroup>
          <ListRow
            icon={<QrCodeIcon />}
            title="Rekening & QRIS kelompok"
            detail={`Ditulis di tagihan WA${offer.hasResidentPages ? ' dan tautan warga' : ''}. Uang langsung masuk ke rekening kelompok.`}
            wholeDetail
            onClick={() => push(() => <PaymentSettingsScreen />)}
            testId="setup-payment"
          />
        </RowGroup>
      ),
    },
  ].filter(section => section !== false)

  // The month line appears only if a billed fee has its turn in the chosen month; LaterFees gets
  // the same fees and month. The addition about existing members needs both movesAll and a month
  // other than the offered one. The button names the number of houses once the typed blocks yield
  // at least one.
  return (
    <PageFrame
      title="Atur kelompok"
      testId="group-setup"
      bottom={
        <>
          {billed.some(({ cycle }) => isTurn(cycle, startMonth)) && (
            <Text testId="setup-month" centered>
              Mulai ditagih <strong>{formatPeriodLabel(startMonth)}</strong>
              {offer.movesAll && startMonth !== offer.startMonth && `, juga ${members} yang sudah ada`}
            </Text>
          )}
          <LaterFees fees={billed} begins={startMonth} centered />
          <MainAction icon={<CheckIcon />} busy={setUp.busy} onClick={save} testId="setup-save">
            {houses > 0 ? `Simpan & buat ${houses} rumah` : 'Simpan'}
          </MainAction>
        </>
      }
    >
      <ListRow icon={kindIcons[kind]} title={groupName} detail={`${label}: ${subtitle}`} wholeDetail />
      {sections.map(({ title, content }, place) => (
        <Stack key={title}>
          <SectionHeader title={`${place + 1}. ${title}`} />
          {content}
        </Stack>
      ))}
      <Note>{dataNote.setup}</Note>
    </PageFrame>
  )
}
