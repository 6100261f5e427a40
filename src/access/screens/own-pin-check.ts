import { askOwnPin } from '../../page/dialogs/approval'
import { useAction } from '../../page/door'

/** Before a step that a phone left lying about must not allow: asks for the own PIN, answers whether it was right. */
export function useOwnPinCheck() {
  const confirm = useAction('access', 'confirmOwnPin', {
    done: isOwn => (isOwn ? undefined : 'PIN salah'),
  })
  return async (title: string): Promise<boolean> => {
    const pin = await askOwnPin(title)
    return pin !== undefined && (await confirm(pin)) === true
  }
}
