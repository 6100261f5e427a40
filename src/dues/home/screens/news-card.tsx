import type { ReactElement } from 'react'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'

interface NewsCardProps {
  icon: ReactElement
  title: string
  detail?: string
  /** Stands out from the others: somebody waits for it. */
  urgent?: boolean
  onClick: () => void
  testId: string
}

/** One thing on the home that wants to be looked at. */
export const NewsCard = ({ urgent, ...row }: NewsCardProps) => (
  <RowGroup urgent={urgent}>
    <ListRow {...row} titleTone="strong" wholeDetail />
  </RowGroup>
)
