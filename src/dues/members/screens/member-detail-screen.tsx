/*
 * Shows one member with facts, contacts, reliefs and bills, and opens the screens and dialogs that
 * change them. A single `detail` answer feeds the page and is handed down to the private
 * components below, which ask for no data themselves. What may be done comes as flags in that
 * answer, and these are combined with the member's status and kind to decide which buttons appear.
 */
import EditIcon from 'icon:edit'
import SecondContactIcon from 'icon:group'
import PaymentIcon from 'icon:payments'
import PersonIcon from 'icon:person'
import { Button, ButtonRow, IconButton } from '../../../page/buttons/button'
import { type Answer, useAction, useAnswer } from '../../../page/door'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Heading, Text } from '../../../page/layout/text'
import { EmptyStateText } from '../../../page/rows/empty-state'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { LabelValueRow } from '../../../page/rows/value-rows'
import { push } from '../../../page/stack/stack'
import { formatDateLong } from '../../../shared/dates'
import { memberStatusLabel, occupancyLabel } from '../../../shared/labels/members'
import { formatRupiah } from '../../../shared/money'
import { BillRow } from '../../bills/screens/bill-row'
import { ReceivePaymentScreen } from '../../bills/screens/receive-payment-screen'
import { MemberLinkCard } from '../../community/links/screens/member-link-card'
import { MemberReliefs } from '../../community/reliefs/screens/member-reliefs'
import { NewResidentDialog, SecondContactDialog } from './contact-dialog'
import { EndMemberDialog } from './end-member-dialog'
import { MemberFormScreen } from './member-form-screen'

type MemberDetail = Answer<'members', 'detail'>

/** Everything an officer needs at the door: who lives there, what is owed, and the way to take it. */
export function MemberDetailScreen({ memberId }: { memberId: string }) {
  const detail = useAnswer('members', 'detail', memberId)
  const { member, bills, openTotal, canManage } = detail
  const { code, contactName, contactPhone, status } = member
  // Taking a payment and requesting a relief depend on this. The bills and reliefs already there
  // are shown to former members as well.
  const isActive = status === 'AKTIF'
  const pay = () => push<void>(close => <ReceivePaymentScreen memberId={memberId} close={close} />)
  const edit = () => push<void>(close => <MemberFormScreen memberId={memberId} close={close} />)
  // The payment button stays when nothing is owed, since a member may pay ahead; its text then
  // names no sum. "Belum ada tagihan" needs both an empty list and no `paidBefore`, so it can't
  // contradict the line about earlier payments. Without a contact name the heading falls back to
  // the code.
  return (
    <PageFrame
      title={code}
      testId="member-detail"
      actions={
        canManage && <IconButton icon={<EditIcon />} label="Ubah" onClick={edit} testId="member-edit" />
      }
      bottom={
        isActive &&
        detail.canTakePayment && (
          <MainAction icon={<PaymentIcon />} onClick={pay} testId="member-pay">
            {openTotal > 0 ? `Terima bayar ${formatRupiah(openTotal)}` : 'Terima bayar / bayar di muka'}
          </MainAction>
        )
      }
    >
      <div>
        <Heading size="large">{contactName || code}</Heading>
        <Text tone="muted">{[contactPhone, memberStatusLabel(status)].filter(Boolean).join(' · ')}</Text>
      </div>
      <MemberFacts detail={detail} />
      {detail.link && <MemberLinkCard memberId={memberId} link={detail.link} />}
      <MemberContacts detail={detail} onEdit={edit} />

      <MemberReliefs memberId={memberId} reliefs={detail.reliefs} canRequest={canManage && isActive} />

      <SectionHeader title="Tagihan" />
      {bills.length > 0 && (
        <RowGroup>
          {bills.map(bill => (
            <BillRow key={bill.id} bill={bill} hidePayer cannotOpen={!detail.canOpenBills} />
          ))}
        </RowGroup>
      )}
      {detail.paidBefore && <EmptyStateText text={detail.paidBefore} />}
      {bills.length === 0 && !detail.paidBefore && (
        <EmptyStateText
          text={`Belum ada tagihan.${detail.draftDay ? ` Tagihan bulanan dibuat ${detail.draftDay}.` : ''}`}
        />
      )}
      {canManage && <MemberStatusButton detail={detail} />}
    </PageFrame>
  )
}

/**
 * `monthlyDues` is compared with undefined because 0 is a valid amount: a plain truth test would
 * hide the row of a member who pays nothing. Who gets the bill is told for a rented house alone.
 */
function MemberFacts({ detail: { member, className, monthlyDues } }: { detail: MemberDetail }) {
  const isHouse = member.kind === 'RUMAH'
  return (
    <RowGroup>
      <LabelValueRow label={isHouse ? 'Rumah' : 'Nomor anggota'} value={member.code} />
      <LabelValueRow label="Golongan" value={className ?? '-'} />
      {isHouse && <LabelValueRow label="Status rumah" value={occupancyLabel(member.occupancy)} />}
      {member.occupancy === 'DIKONTRAKKAN' && (
        <LabelValueRow label="Ditagih ke" value={member.billTo === 'PENYEWA' ? 'Penyewa' : 'Pemilik rumah'} />
      )}
      {monthlyDues !== undefined && (
        <LabelValueRow label="Vivov rutin per bulan" value={formatRupiah(monthlyDues)} />
      )}
      {member.note && <ListRow title="Catatan" detail={member.note} wholeDetail />}
    </RowGroup>
  )
}

interface MemberContactsProps {
  detail: MemberDetail
  /** Opens the form that holds the main contact. */
  onEdit: () => void
}

function MemberContacts({ detail: { member, contacts, canManage }, onEdit }: MemberContactsProps) {
  // Second contacts and edits from a contact row need an active member.
  const mayChange = canManage && member.status === 'AKTIF'
  // Asks for no active status, unlike the line above: a house that was ended can still take in a
  // new resident.
  const mayMoveIn = canManage && member.kind === 'RUMAH'
  // Avoids a heading with nothing below it. A person who has left and has no contacts gets no
  // section, while a house without contacts still gets one with "Warga baru" if the user may
  // manage it.
  if (contacts.length === 0 && !mayChange && !mayMoveIn) return null
  // Just the current main contact opens the form. A second contact, or one with an end date, is
  // plain text; the latter is muted and shows until when it applied.
  return (
    <>
      <SectionHeader title="Kontak" />
      {contacts.length > 0 && (
        <RowGroup>
          {contacts.map(({ id, role, name, phone, toOn }) => (
            <ListRow
              key={id}
              icon={role === 'UTAMA' ? <PersonIcon /> : <SecondContactIcon />}
              title={name}
              titleTone={toOn ? 'muted' : undefined}
              detail={[
                role === 'UTAMA' ? 'Kontak utama' : 'Kontak kedua',
                phone,
                toOn && `sampai ${formatDateLong(toOn)}`,
              ]
                .filter(Boolean)
                .join(' · ')}
              onClick={mayChange && role === 'UTAMA' && !toOn ? onEdit : undefined}
            />
          ))}
        </RowGroup>
      )}
      {(mayChange || mayMoveIn) && (
        <ButtonRow>
          {mayChange && (
            <Button
              onClick={() => push<void>(close => <SecondContactDialog member={member} close={close} />)}
              testId="member-second-contact"
            >
              Kontak kedua
            </Button>
          )}
          {mayMoveIn && (
            <Button
              onClick={() => push<void>(close => <NewResidentDialog member={member} close={close} />)}
              testId="member-new-resident"
            >
              Warga baru
            </Button>
          )}
        </ButtonRow>
      )}
    </>
  )
}

/**
 * The presence of `ending`, not the status, chooses between ending a membership and taking it up
 * again. The parent renders this for managers alone.
 */
function MemberStatusButton({ detail: { member, draftDay, ending } }: { detail: MemberDetail }) {
  const { id, code, kind } = member
  // Has to come before the early return below, since React needs the same hooks in each render,
  // whichever button is shown.
  const reactivate = useAction('members', 'reactivate', { done: `${code} aktif lagi mulai bulan depan` })
  // Besides choosing the button, this return narrows `ending` to the non-null type that
  // EndMemberDialog requires.
  if (!ending)
    return (
      <Button busy={reactivate.busy} onClick={() => reactivate(id)} testId="member-reactivate">
        Aktif lagi
      </Button>
    )
  // A draft day is taken as the sign that the group bills months. The dialog uses that to decide
  // whether to speak of this month's bill.
  return (
    <Button
      onClick={() =>
        push<void>(close => (
          <EndMemberDialog
            member={member}
            isBilledMonthly={draftDay !== undefined}
            ending={ending}
            close={close}
          />
        ))
      }
      testId="member-end"
      destructive
    >
      {kind === 'RUMAH' ? 'Rumah pindah / kosong' : 'Berhenti jadi anggota'}
    </Button>
  )
}
