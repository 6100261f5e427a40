/*
 * Opens the box counts to the screens: what reads and what writes is marked here, while rights and
 * input are checked in the functions behind it.
 */
import { read, write } from '../../../app/door'
import { buildWeeklyReportText } from '../../closings/documents/report-texts'
import { loadClosingReport } from '../../closings/report/reports'
import { lastWeekKey, loadBoxFunds, loadBoxList } from './answers/box-list'
import { correctBoxCount, saveBoxCount } from './box-counts'

export const boxes = {
  list: read(loadBoxList),
  funds: read(loadBoxFunds),
  count: write(saveBoxCount),
  correct: write(correctBoxCount),
  weeklyText: read(context => buildWeeklyReportText(loadClosingReport(context, lastWeekKey(context.db)))),
}
