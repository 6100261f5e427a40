import { useRef } from 'react'
import { Button } from '../../../page/buttons/button'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { useAction } from '../../../page/door'
import { Text } from '../../../page/layout/text'
import { type Close, push } from '../../../page/stack/stack'
import { AppError } from '../../../shared/errors'
import { removeNikNumbers } from '../../../shared/nik'
import type { MemberDraft } from '../member-draft'
import type { SamePersonQuestion } from '../same-person'

type Filled = MemberDraft & { note: string }

/** Saves the form of a member, a new one without an id, and asks what only people know. */
export function useMemberSaving(
  memberId: string | undefined,
  change: (changes: { note: string }) => void,
  close: Close<void>,
) {
  /** What was last sent to be saved: an answer sends it again. */
  const sent = useRef<Filled>(undefined)
  const send = (draft: Filled, isSamePerson?: boolean) => {
    sent.current = draft
    save(memberId, draft, isSamePerson)
  }
  const offerNikRemoval = async (warning: string, draft: Filled, note: string) => {
    if (!(await push<true>(answer => <NikWarningDialog warning={warning} close={answer} />))) return
    change({ note })
    send({ ...draft, note })
  }
  const askIfSame = async (question: SamePersonQuestion, draft: Filled) => {
    const isSame = await push<boolean>(answer => <SamePersonDialog question={question} close={answer} />)
    if (isSame !== undefined) send(draft, isSame)
  }
  const save = useAction('members', 'save', {
    then: () => close(),
    failed: error => {
      const draft = sent.current
      if (!(error instanceof AppError) || !draft) return false
      const cleanNote = removeNikNumbers(draft.note)
      if (error.code === 'SAME_PERSON') askIfSame(error.data as SamePersonQuestion, draft)
      else if (error.code === 'VIVOV_NIK' && cleanNote !== draft.note)
        offerNikRemoval(error.message, draft, cleanNote)
      else return false
      return true
    },
  })
  return { send, busy: save.busy }
}

/** Going back answers nothing, and leaves the form as it is. */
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
