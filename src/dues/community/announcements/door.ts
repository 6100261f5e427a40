/*
 * Names the announcement services for callers outside this folder and marks each as a read or a
 * write; the rules and checks stay in the services themselves.
 */
import { read, write } from '../../../app/door'
import {
  announcementExists,
  closeAnnouncement,
  createAnnouncement,
  setCollectorEmergency,
} from './announcements'
import {
  loadAnnouncementDetail,
  loadAnnouncementForm,
  loadAnnouncementList,
} from './answers/announcement-pages'
import { createCondolenceCampaign } from './condolence'
import { memberPhone, nextNoReplyMessage } from './follow-up'

/**
 * Only exists needs a wrapper, because its function takes the database and not the context.
 */
export const announcements = {
  list: read(loadAnnouncementList),
  form: read(loadAnnouncementForm),
  create: write(createAnnouncement),
  setCollectorEmergency: write(setCollectorEmergency),

  exists: read(({ db }, id: string) => announcementExists(db, id)),
  detail: read(loadAnnouncementDetail),
  phone: read(memberPhone),
  nextMessage: read(nextNoReplyMessage),
  close: write(closeAnnouncement),
  createCondolence: write(createCondolenceCampaign),
}
