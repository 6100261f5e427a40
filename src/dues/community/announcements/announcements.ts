import { insertAuditLog } from '../../../core/audit-log'
import {
  type AppDatabase,
  insertRow,
  inTransaction,
  queryAll,
  queryOne,
  reviseRow,
} from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import { newId } from '../../../core/ids'
import type { Row } from '../../../core/schema/rows'
import type { ServiceContext } from '../../../core/service-context'
import { appClock, formatUtcTimestamp, nowIso } from '../../../core/time'
import { groupKindWords } from '../../../group/group-kind'
import { canManageVivov, isCollectorUser } from '../../../group/rights'
import { loadDuesSettings, mergeDuesSettings } from '../../../group/settings'
import { padTwo, wallClockInZone } from '../../../shared/dates'
import { AppError, newInvalidError, newNotFoundError } from '../../../shared/errors'
import { isJsonObject, parseJsonObject } from '../../../shared/json'
import {
  type AnnouncementLevel,
  announce,
  announcementLevels,
  announcementTemplates,
} from '../../../shared/labels/community'
import { rejectUnbrokenNik } from '../../../shared/nik'

export interface VivovAnnouncement {
  id: string
  /** Whose it is: the group's or its arisan's. Both show it. */
  locationId: string | null
  level: AnnouncementLevel
  title: string
  body: string
  /** The code of the template that the text was started from. */
  template: string | null
  target: AnnouncementTarget
  /** Whether the residents' pages show it now. */
  isActive: boolean
}

/** Whom it is meant for; by default everybody. */
export interface AnnouncementTarget {
  mode?: 'SEMUA' | 'BLOK' | 'GOLONGAN' | 'RUMAH'
  blocks?: string[]
  /** Ids of member classes. */
  classes?: string[]
  /** Ids of members. */
  members?: string[]
}

export interface AnnouncementDraft {
  title: string
  body: string
  level: AnnouncementLevel
  template?: string | null
  target?: AnnouncementTarget
}

type AnnouncementRow = Row<'vivov_announcements'>

/** The newest first. */
export const listVivovAnnouncements = (db: AppDatabase, { activeOnly = false } = {}): VivovAnnouncement[] =>
  queryAll<AnnouncementRow>(
    db,
    'SELECT * FROM vivov_announcements WHERE deleted_at IS NULL ORDER BY created_at DESC, id',
  )
    .map(announcementFromRow)
    .filter(({ isActive }) => isActive || !activeOnly)

export function loadAnnouncement(db: AppDatabase, id: string): VivovAnnouncement {
  const row = findRow(db, id)
  if (!row) throw newNotFoundError('Pengumuman')
  return announcementFromRow(row)
}

export const announcementExists = (db: AppDatabase, id: string): boolean => findRow(db, id) !== undefined

const findRow = (db: AppDatabase, id: string) =>
  queryOne<AnnouncementRow>(db, 'SELECT * FROM vivov_announcements WHERE id = ? AND deleted_at IS NULL', [id])

function announcementFromRow(row: AnnouncementRow): VivovAnnouncement {
  const target = parseJsonObject(row.target_json)
  return {
    id: row.id,
    locationId: row.location_id,
    level: row.level as AnnouncementLevel,
    title: row.title,
    body: row.body ?? '',
    template: row.template,
    target: isJsonObject(target) ? target : { mode: 'SEMUA' },
    isActive: announcementStatus(row, appClock()) === 'ACTIVE',
  }
}

function announcementStatus(row: AnnouncementRow, now: Date): 'NOT_YET' | 'CLOSED' | 'ENDED' | 'ACTIVE' {
  const start = new Date(row.starts_at ?? row.created_at)
  if (now < start) return 'NOT_YET'
  if (row.closed_at && new Date(row.closed_at) <= now) return 'CLOSED'
  const end = row.ends_at ? new Date(row.ends_at) : announcementEndsAt(row.level, start)
  return now < end ? 'ACTIVE' : 'ENDED'
}

const announcementEndsAt = (level: string, start: Date): Date =>
  new Date(start.getTime() + (announce.endsHours[level as AnnouncementLevel] ?? 24) * 3_600_000)

/** Who may post a level may also close it. */
export const canPostAnnouncement = (context: ServiceContext, level: AnnouncementLevel): boolean =>
  canManageVivov(context) ||
  (level === 'DARURAT' && isCollectorUser(context) && loadDuesSettings(context.db).collectorEmergency)

export function requireAnnouncer(context: ServiceContext, level: AnnouncementLevel): void {
  if (!canPostAnnouncement(context, level)) throw new AppError('FORBIDDEN', 'Pengumuman hanya untuk pengurus')
}

export const setCollectorEmergency = (context: ServiceContext, isOn: boolean): void =>
  mergeDuesSettings(context, { collectorEmergency: isOn })

/** Answers its id. The residents see it once this phone has reached the server. */
export function createAnnouncement(context: ServiceContext, draft: AnnouncementDraft): string {
  const { db, user } = context
  const { level, target = {} } = draft
  requireAnnouncer(context, level)
  if (!announcementLevels.some(({ code }) => code === level))
    throw newInvalidError('Pilih tingkat pengumuman')
  checkTarget(db, target)
  const title = cleanAnnouncementText(draft.title, 80)
  if (!title || title.length < 3) throw newInvalidError('Judul wajib diisi')
  const body = cleanAnnouncementText(draft.body, 600)
  rejectUnbrokenNik(body)
  refuseGaps(`${title} ${body}`)
  const id = newId()
  const now = nowIso()
  inTransaction(db, () => {
    insertRow(db, 'vivov_announcements', {
      id,
      location_id: requireStoreLocationId(db),
      level,
      target_json: JSON.stringify({ ...target, mode: target.mode ?? 'SEMUA' }),
      title,
      body,
      template: draft.template,
      ends_at: formatUtcTimestamp(announcementEndsAt(level, new Date(now))),
      author_user_id: user.id,
      created_at: now,
      updated_at: now,
    })
    insertAuditLog(db, user.id, 'VIVOV_ANNOUNCE', 'vivov_announcements', {
      entityId: id,
      after: { level, title, target },
    })
  })
  return id
}

function checkTarget(
  db: AppDatabase,
  { mode = 'SEMUA', blocks, classes, members }: AnnouncementTarget,
): void {
  const requireOne = (chosen: string[] | undefined, word: string) => {
    if (!chosen?.length) throw newInvalidError(`Pilih minimal satu ${word}`)
  }
  if (mode === 'BLOK') requireOne(blocks, 'blok')
  else if (mode === 'GOLONGAN') requireOne(classes, 'golongan')
  else if (mode === 'RUMAH') requireOne(members, groupKindWords(db).member.toLowerCase())
  else if (mode !== 'SEMUA') throw newInvalidError('Pilih penerima')
}

/** What a template leaves to its writer, such as "{waktu_makam}". Once sent, a text can't be changed. */
function refuseGaps(text: string): void {
  const gaps = new Set(text.match(/\{[a-z_]+\}/g))
  if (gaps.size === 0) return
  const names = [...gaps].map(gap => gap.slice(1, -1).replaceAll('_', ' '))
  throw newInvalidError(`Isi dulu bagian yang masih kosong: ${names.join(', ')}`)
}

/** The text ends up on web pages, so nothing in it may look like markup. */
const cleanAnnouncementText = (text: string, maxLength: number): string | null =>
  text.trim().replace(/[<>]/g, '').slice(0, maxLength) || null

/** A template with what can be said without asking; its other gaps stay for the writer. */
export function quickEmergencyAnnouncement(context: ServiceContext, code: string): AnnouncementDraft {
  const template = announcementTemplates.find(template => template.code === code)
  if (!template) throw newNotFoundError('Templat')
  const clock = wallClockInZone(appClock(), loadDuesSettings(context.db).zone)
  const now = `${padTwo(clock.getUTCHours())}.${padTwo(clock.getUTCMinutes())}`
  const isPlanned = template.body.includes('{hari}') // its hour belongs to a day that only the writer knows
  const asksForAnswer = !context.barrierTo('sync')
  const body = (asksForAnswer ? template.body : template.body.replace(announce.askForAnswer, ''))
    .replaceAll('{lokasi}', 'lingkungan kita')
    .replaceAll('{jam}', isPlanned ? '{jam}' : now)
    .replaceAll('{perkiraan}', 'belum diketahui')
  return { title: template.title, body, level: template.level, template: code }
}

export function closeAnnouncement(context: ServiceContext, id: string): void {
  const { db, user } = context
  requireAnnouncer(context, 'DARURAT') // the least that anybody needs, before an id is told to exist
  requireAnnouncer(context, loadAnnouncement(db, id).level)
  inTransaction(db, () => {
    reviseRow(db, 'vivov_announcements', id, { closed_at: nowIso() })
    insertAuditLog(db, user.id, 'VIVOV_ANNOUNCE_CLOSE', 'vivov_announcements', { entityId: id })
  })
}

/** Whether an emergency or an important announcement, raised or ended, has yet to reach the residents' pages. */
export const urgentNewsWaits = (db: AppDatabase): boolean =>
  queryOne(
    db,
    `SELECT 1 FROM vivov_announcements WHERE level <> 'INFO'
     AND id IN (SELECT row_id FROM sync_outbox WHERE table_name = 'vivov_announcements')`,
  ) !== undefined

export type NotificationLevel = 'alert' | 'quiet'

/** While an emergency is announced, officers must hear of the residents' replies at once. */
export const duesNotificationLevel = (db: AppDatabase): NotificationLevel =>
  listVivovAnnouncements(db, { activeOnly: true }).some(({ level }) => level === 'DARURAT')
    ? 'alert'
    : 'quiet'
