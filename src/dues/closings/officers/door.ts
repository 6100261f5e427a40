/*
 * Names the officer and handover operations that callers can ask for, each marked as a read or a
 * write. A handover goes through `startHandover`, `agree` for both sides and then `finish`;
 * `cancel` works only before that.
 */
import { read, write } from '../../../app/door'
import { loadHandoverPage, loadOfficerForm, loadOfficers } from './answers/officer-pages'
import { buildHandoverPdf } from './handover-report'
import { agreeHandover, cancelHandover, finishHandover, startHandover } from './handovers'
import { addOfficer, endOfficerTerm, updateOfficer } from './officer-terms'

export const officers = {
  list: read(loadOfficers),
  form: read(loadOfficerForm),
  add: write(addOfficer),
  update: write(updateOfficer),
  endTerm: write(endOfficerTerm),

  startHandover: write(startHandover),
  handover: read(loadHandoverPage),
  handoverPdf: read(buildHandoverPdf),
  agree: write(agreeHandover),
  finish: write(finishHandover),
  cancel: write(cancelHandover),
}
