/*
 * Names the categories and states of a support ticket for the screen and sets the limits of a
 * report.
 */
import { labelOf } from './label-of'

export const ticketCategories = [
  { code: 'APP_ERROR', label: 'Aplikasi error atau tertutup sendiri' },
  { code: 'SYNC', label: 'Data tidak sinkron' },
  { code: 'PRINTER', label: 'Printer atau struk' },
  { code: 'HOW_TO', label: 'Cara pakai' },
  { code: 'OTHER', label: 'Lainnya' },
] as const

/** PENDING is a report that still waits on the phone; the others come from the server. */
const ticketStatusLabels = [
  { code: 'PENDING', label: 'Menunggu dikirim' },
  { code: 'RECEIVED', label: 'Diterima' },
  { code: 'IN_PROGRESS', label: 'Dikerjakan' },
  { code: 'NEED_INFO', label: 'Butuh info dari Anda' },
  { code: 'DONE', label: 'Selesai' },
] as const

/**
 * An unknown category reads like OTHER, while `ticketStatusLabel` shows an unknown status by its
 * bare code.
 */
export const ticketCategoryLabel = (category: string): string =>
  ticketCategories.find(({ code }) => code === category)?.label ?? 'Lainnya'

export const ticketStatusLabel = (status: string): string => labelOf(ticketStatusLabels, status)

/**
 * `pictureBytes` comes to 8,388,608, so a check against 8,000,000 would be stricter.
 */
export const ticketLimits = { letters: 2000, pictures: 3, pictureBytes: 8 * 1024 * 1024 } as const
