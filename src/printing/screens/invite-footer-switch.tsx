/*
 * Shows a switch for the printing door's invite setting, with a text button beneath it that opens
 * a preview. The label, hint, note and the right to change all come from one answer, and a flip
 * goes straight to the setInvite action with no save step between.
 */
import { Button } from '../../page/buttons/button'
import { DialogFrame } from '../../page/dialogs/dialog-frame'
import { useAction, useAnswer } from '../../page/door'
import { SwitchRow } from '../../page/fields/choice-rows'
import { Inline, Stack } from '../../page/layout/stacks'
import { Note, Text } from '../../page/layout/text'
import { push } from '../../page/stack/stack'

/** It saves by itself at once, whatever becomes of the form around it. */
export function InviteFooterSwitch() {
  const { on, canChange, title, hint, note, preview } = useAnswer('printing', 'invite')
  const setInvite = useAction('printing', 'setInvite')
  // The dialog keeps the preview text of the render in which the button was pressed. Confirming
  // and cancelling both just close it, so no result is passed back.
  const showPreview = () =>
    push<void>(close => (
      <DialogFrame title={title} confirmLabel="Tutup" cancelLabel={null} onConfirm={close} onCancel={close}>
        <Text size="code">{preview}</Text>
      </DialogFrame>
    ))
  return (
    <Stack gap="small">
      <SwitchRow
        label={title}
        detail={hint}
        value={on}
        onChange={setInvite}
        disabled={!canChange}
        testId="invite-switch"
      />
      {note && <Note testId="invite-switch-note">{note}</Note>}
      <Inline>
        <Button variant="text" onClick={showPreview} testId="invite-preview">
          Lihat contoh
        </Button>
      </Inline>
    </Stack>
  )
}
