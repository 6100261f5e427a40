import { everybody, type Rights } from './askers'

/** Whose tickets each of them gets is tried with the tickets. */
export const support: Rights<'support'> = {
  reportForm: { may: everybody, args: () => [{ lastScreen: 'help', locale: 'id_ID' }] },
  submit: { may: everybody },
  tickets: { may: everybody },
  reload: { may: everybody },
  ticket: { may: everybody },
  markSeen: { may: everybody },
  reply: { may: everybody },
  changeState: { may: everybody },
  discard: { may: everybody },
  news: { may: everybody, args: () => [] },
  lookForReplies: { may: everybody },
  wantsPush: { may: everybody },
  registerPush: { may: everybody },
}
