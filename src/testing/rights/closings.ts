import { financeViewers, managers, owner, type Rights, signedIn } from './askers'

export const closings: Rights<'closings'> = {
  periods: { may: signedIn, args: () => [] },
  // Both tell whoever may not read the report so, in its place.
  page: { may: signedIn, args: k => [k.month] },
  year: { may: signedIn, args: () => [2025] },
  saveCount: { may: managers },
  send: { may: managers },
  // The chair's PIN decides, on anybody's phone.
  approve: { may: signedIn },
  giveBack: { may: signedIn },
  publish: { may: managers },
  text: { may: financeViewers, args: k => [k.month] },
  pdf: { may: financeViewers, args: k => [k.month] },
  yearPdf: { may: financeViewers, args: () => [2025] },
  exportYear: { may: owner, args: () => [2025] },
}
