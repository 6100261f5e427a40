/*
 * Draws a report as a card, in the order of the sum: opening balance, money in, money out, a
 * difference if there is one, and the closing balance. The closing total is then split twice, by
 * account and by fund. Nothing is added up here; all amounts come ready from the report.
 */
import { Card, Divider } from '../../../page/layout/stacks'
import { Heading, Text } from '../../../page/layout/text'
import { LabelValueRow, TabularAmountRow } from '../../../page/rows/value-rows'
import { closingWords } from '../../../shared/labels/closings'
import { formatRupiah } from '../../../shared/money'
import type { GroupLine, ReportBalanceLine } from '../report/snapshot'
import type { Closing } from './closing-screen'

/** A period's report at a glance; the single expenses stand in its PDF. */
export function ReportCard(report: Closing['report']) {
  const { opening, moneyIn, moneyOut, receipts, difference, closing, warnings } = report
  return (
    <Card testId="close-report">
      <LabelValueRow label="Saldo awal" value={formatRupiah(opening)} />
      <LabelValueRow label="Uang masuk" value={`+ ${formatRupiah(moneyIn.total)}`} />
      {moneyIn.groups.map(groupRow)}
      <LabelValueRow label={`Uang keluar (${receipts} nota)`} value={`- ${formatRupiah(moneyOut.total)}`} />
      {moneyOut.groups.map(groupRow)}
      {difference && (
        <>
          <LabelValueRow label={closingWords.difference} value={formatRupiah(difference.amount)} />
          {difference.reason && <Text tone="muted">{difference.reason}</Text>}
        </>
      )}
      <Divider />
      <LabelValueRow label="Saldo akhir" value={formatRupiah(closing.total)} emphasis />
      {closing.accounts.map(balanceRow)}
      <Heading size="small">Pos dana</Heading>
      {closing.funds.map(balanceRow)}
      {warnings.map(warning => (
        <Text key={warning} tone="error">
          {warning}
        </Text>
      ))}
    </Card>
  )
}

/**
 * A group has no id, so its label becomes the React key and must be unique within its list. The
 * same label may stand under both money in and money out, as these are separate lists.
 */
const groupRow = ({ label, amount }: GroupLine) => balanceRow({ id: label, name: label, amount })

/**
 * Called as a plain function from map, not as a component, so the key lands on the list's own
 * element, where React looks for it.
 */
const balanceRow = ({ id, name, amount }: ReportBalanceLine) => (
  <TabularAmountRow key={id} label={name} value={formatRupiah(amount)} indented />
)
