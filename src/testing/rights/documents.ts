import { type Rights, signedIn } from './askers'

export const documents: Rights<'documents'> = {
  readTable: { may: signedIn },
}
