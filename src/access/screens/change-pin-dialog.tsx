/*
 * Takes the present PIN and the new one twice, hands the whole form to the 'changeOwnPin' action,
 * and closes as the follow-up to that action.
 */
import { DialogFrame } from '../../page/dialogs/dialog-frame'
import { useAction, useAnswer } from '../../page/door'
import { useForm } from '../../page/fields/form'
import { PinField } from '../../page/fields/text-field'
import type { Close } from '../../page/stack/stack'

/** Every officer may choose a new PIN who knows the old one. */
export function ChangePinDialog({ close }: { close: Close<void> }) {
  // The repeated PIN is a form field like the others and goes along with the action; this
  // component itself doesn't compare the two.
  const { form, field } = useForm({ current: '', next: '', repeated: '' }, 'own-pin')
  const warning = useAnswer('access', 'onlyPinWarning')
  // `then` calls `close` without arguments, since a `Close<void>` carries no result out of the
  // dialog.
  const change = useAction('access', 'changeOwnPin', { done: 'PIN diganti', then: () => close() })
  return (
    <DialogFrame
      title="Ganti PIN saya"
      confirmLabel="Simpan"
      confirmTestId="own-pin-save"
      onConfirm={() => change(form)}
      onCancel={close}
      busy={change.busy}
    >
      <PinField {...field('current')} label="PIN sekarang" autoFocus />
      <PinField {...field('next')} label="PIN baru (4–8 angka)" help={warning} />
      <PinField {...field('repeated')} label="Ulangi PIN baru" />
    </DialogFrame>
  )
}
