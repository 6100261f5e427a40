/*
 * Says who may read announcements, and who may write, close and send them.
 */
import { cashHolders, managers, owner, type Rights, signedIn } from './askers'

/**
 * The known announcement is meant for block B, yet the collector of block A may open it too.
 */
export const announcements: Rights<'announcements'> = {
  list: { may: signedIn, args: () => [] },
  form: { may: managers, args: () => [] },
  create: { may: managers },
  setCollectorEmergency: { may: owner },
  exists: { may: signedIn, args: k => [k.announcementId] },
  detail: { may: signedIn, args: k => [k.announcementId] },
  phone: { may: managers, args: k => [k.memberId] },
  nextMessage: { may: cashHolders, args: k => [k.announcementId, []] },
  close: { may: managers },
  createCondolence: { may: managers },
}
