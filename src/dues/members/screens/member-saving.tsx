/*
 * Sends the draft of a member to be saved and turns two kinds of refusal into a question. The
 * refusal is told by the code of the `AppError`, and the answer leads to another `send` of the
 * same draft, with the answer or the cleaned note added. Going back from a question sends nothing.
 */
import { Button } from '../../../page/buttons/button'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { useAction } from '../../../page/door'
import { Text } from '../../../page/layout/text'
import { type Close, push } from '../../../page/stack/stack'
import { AppError } from '../../../shared/errors'
import { removeNikNumbers } from '../../../shared/nik'
import type { MemberDraft } from '../member-draft'
import type { SamePersonQuestion } from '../same-person'

/** Saves the form of a member, a new one without an id, and asks what only people know. */
export function useMemberSaving(
  memberId: string | undefined,
  change: (changes: { note: string }) => void,
  close: Close<void>,
) {
  // `save` is declared further down and its `failed` handler calls `send` in turn. This works
  // because neither runs before both exist.
  const send = (draft: MemberDraft, isSamePerson?: boolean) => {
    save(memberId, draft, isSamePerson)
  }
  const offerNikRemoval = async (warning: string, draft: MemberDraft, note: string) => {
    if (!(await push<true>(answer => <NikWarningDialog warning={warning} close={answer} />))) return
    change({ note })
    // The changed form does not reach the draft at hand, which still holds the old note, so the
    // clean one is put in here too.
    send({ ...draft, note })
  }
  const save = useAction('members', 'save', {
    then: () => close(),
    failed: (error, _, draft) => {
      if (askedIfSame(error, isSame => send(draft, isSame))) return true
      const cleanNote = removeNikNumbers(draft.note ?? '')
      // If cleaning leaves the note as it was, there is nothing to offer, and sending again would
      // meet the same refusal.
      if (!(error instanceof AppError && error.code === 'VIVOV_NIK') || cleanNote === draft.note) return false
      offerNikRemoval(error.message, draft, cleanNote)
      return true
    },
  })
  return { send, busy: save.busy }
}

/** Asks what only people know, if that is why nothing was saved. Going back answers nothing, and leaves the form as it is. */
export function askedIfSame(error: unknown, save: (isSame: boolean) => void): boolean {
  if (!(error instanceof AppError && error.code === 'SAME_PERSON')) return false
  const question = error.data as SamePersonQuestion
  // Compared with undefined because false is an answer too, and has to reach `save`.
  push<boolean>(close => <SamePersonDialog question={question} close={close} />).then(
    isSame => isSame !== undefined && save(isSame),
  )
  return true
}

/**
 * Closes with whether it is the same person, not with which button was tapped. When `yesIsSame` is
 * false, "Ya, baru" gives false and the other button gives true.
 */
const SamePersonDialog = ({ question, close }: { question: SamePersonQuestion; close: Close<boolean> }) => (
  <DialogFrame
    title={question.title}
    cancelLabel={null}
    onCancel={close}
    otherAction={
      <Button onClick={() => close(!question.yesIsSame)} testId="person-no">
        {question.no}
      </Button>
    }
    confirmLabel={question.yesIsSame ? 'Ya, sama' : 'Ya, baru'}
    onConfirm={() => close(question.yesIsSame)}
    confirmTestId="person-yes"
  >
    <Text strong>{question.change}</Text>
    <Text>{question.ifYes}</Text>
    <Text>{question.ifNo}</Text>
  </DialogFrame>
)

const NikWarningDialog = ({ warning, close }: { warning: string; close: Close<true> }) => (
  <DialogFrame
    cancelLabel="Ubah sendiri"
    onCancel={close}
    confirmLabel="Hapus angka & simpan"
    onConfirm={() => close(true)}
    confirmTestId="nik-remove"
  >
    {warning}
  </DialogFrame>
)
