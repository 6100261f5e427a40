import VoidIcon from '@mui/icons-material/Block'
import PaidIcon from '@mui/icons-material/CheckCircleOutlined'
import PrepaidIcon from '@mui/icons-material/EventAvailableOutlined'
import SentIcon from '@mui/icons-material/MarkChatReadOutlined'
import IssuedIcon from '@mui/icons-material/OutboxOutlined'
import ReadyIcon from '@mui/icons-material/TaskAlt'
import PartIcon from '@mui/icons-material/TimelapseOutlined'
import CheckIcon from '@mui/icons-material/WarningAmber'
import type { ReactElement } from 'react'
import { StatusChip } from '../../../page/rows/status-chip'
import type { Tone } from '../../../page/rows/tones'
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

export function BillStatusChip({ status, testId }: { status: BillStatus; testId?: string }) {
  return <StatusChip {...billStatusVisual[status]} label={labelOf(billStatuses, status)} testId={testId} />
}
