/*
 * Gives each bill status its icon, tone and label, so that lists and the detail screen show it
 * alike. The look comes from the table here and the wording from `billStatuses`. Typed as a
 * `Record` over `BillStatus`, the table fails to compile while a status lacks an entry.
 */
import VoidIcon from 'icon:block'
import PaidIcon from 'icon:check_circle'
import PrepaidIcon from 'icon:event_available'
import SentIcon from 'icon:mark_chat_read'
import IssuedIcon from 'icon:outbox'
import ReadyIcon from 'icon:task_alt'
import PartIcon from 'icon:timelapse'
import CheckIcon from 'icon:warning'
import type { ReactElement } from 'react'
import type { Tone } from '../../../page/look/tones'
import { StatusChip } from '../../../page/rows/status-chip'
import { type BillStatus, billStatuses } from '../../../shared/labels/billing'
import { labelOf } from '../../../shared/labels/label-of'

/** Icon and tone of each status: nobody has to tell them apart by colour alone. */
export const billStatusVisual: Readonly<Record<BillStatus, { icon: ReactElement; tone: Tone }>> = {
  READY: { icon: <ReadyIcon />, tone: 'success' },
  CHECK: { icon: <CheckIcon />, tone: 'warning' },
  ISSUED: { icon: <IssuedIcon />, tone: 'info' },
  SENT: { icon: <SentIcon />, tone: 'info' },
  PART: { icon: <PartIcon />, tone: 'warning' },
  PAID: { icon: <PaidIcon />, tone: 'success' },
  PREPAID: { icon: <PrepaidIcon />, tone: 'info' },
  VOID: { icon: <VoidIcon />, tone: 'neutral' },
}

/**
 * The status is the key for both lookups; `testId` is optional because rows in a list go without
 * one.
 */
export function BillStatusChip({ status, testId }: { status: BillStatus; testId?: string }) {
  return <StatusChip {...billStatusVisual[status]} label={labelOf(billStatuses, status)} testId={testId} />
}
