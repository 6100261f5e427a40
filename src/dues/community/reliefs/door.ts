/*
 * Names the relief calls that screens make, such as `useAction('reliefs', 'approve')`. Loaders go
 * through `read`, and whatever changes rows through `write`.
 */
import { read, write } from '../../../app/door'
import { loadReliefForm, loadReliefList } from './answers/relief-pages'
import { approveVivovRelief, endVivovRelief, rejectVivovRelief } from './decide-relief'
import { requestVivovRelief } from './request-relief'

export const reliefs = {
  list: read(loadReliefList),
  form: read(loadReliefForm),
  request: write(requestVivovRelief),
  approve: write(approveVivovRelief),
  reject: write(rejectVivovRelief),
  end: write(endVivovRelief),
}
