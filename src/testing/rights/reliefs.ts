import { managers, type Rights, signedIn } from './askers'

export const reliefs: Rights<'reliefs'> = {
  list: { may: signedIn, args: () => [] },
  form: { may: managers, args: k => [k.memberId] },
  request: { may: managers },
  // The chair's PIN decides these two, on whoever's phone it is typed.
  approve: { may: signedIn },
  reject: { may: signedIn },
  end: { may: managers },
}
