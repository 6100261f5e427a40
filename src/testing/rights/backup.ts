import { everybody, owner, type Rights } from './askers'

/** Others bring the PIN of the owner: the tests of the restore show that. */
export const backup: Rights<'backup'> = {
  page: { may: everybody, args: () => [] },
  make: { may: everybody },
  tryApproval: { may: [], args: () => [undefined] },
  file: { may: owner, args: () => ['gone.sqlite'] },
  inspect: { may: owner, args: () => [new Blob()] },
  restore: { may: owner, args: () => [new Blob()] },
}
