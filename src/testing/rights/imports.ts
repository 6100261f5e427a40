/*
 * Lets all who are signed in see what can be imported, and leaves the import itself to the owner.
 */
import { owner, type Rights, signedIn } from './askers'

export const imports: Rights<'imports'> = {
  offered: { may: signedIn, args: () => [] },
  migrationSteps: { may: signedIn, args: () => [] },
  template: { may: signedIn, args: () => ['customers', 'csv'] },
  open: { may: owner },
  rememberMapping: { may: owner },
  preview: { may: owner },
  wrongRows: { may: owner },
  save: { may: owner },
}
