import { actQuietly } from '../../../page/door'

/** Drafts the bills whose time has come. Nobody asked for it, so nothing is said of it; it is tried again each hour. */
export const draftBills = () => actQuietly('bills', 'writeDrafts')
