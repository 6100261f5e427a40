/*
 * Leaves the export of everything to the owner; only refusals are tried.
 */
import { owner, type Rights } from './askers'

export const documents: Rights<'documents'> = {
  exportAll: { may: owner },
}
