import { askOwnPin } from '../../page/dialogs/approval'
import { useAction } from '../../page/door'
import { AppError } from '../../shared/errors'

/** Before a step that a phone left lying about must not allow: asks for the own PIN, answers whether it was right. */
export function useOwnPinCheck() {
  const confirm = useAction('access', 'confirmOwnPin')
  return (title: string): Promise<boolean> =>
    askOwnPin(title, async pin => {
      const check = await confirm.attempt(pin)
      if (!check.result) throw new AppError('LOGIN_FAILED', 'PIN salah')
      return check
    })
}
