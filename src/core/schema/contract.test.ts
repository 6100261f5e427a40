/*
 * Hashes every statement of the contract and compares the result with the newest entry of
 * schemaHistory, so that a changed table can't keep the old version.
 */
import { createHash } from 'node:crypto'
import { expect, test } from 'vitest'
import { editionContract, schemaHistory } from './contract'

test('the tables never change without a new version of the schema', () => {
  const statements = editionContract.tables.flatMap(({ ddl, indexes, triggers }) => [
    ddl,
    ...indexes,
    ...triggers,
  ])
  // Order counts too: moving a column or a table gives another fingerprint, even when none is
  // added.
  const fingerprint = createHash('sha256').update(statements.join(';')).digest('hex').slice(0, 8)
  // The message carries the new fingerprint, ready to be appended. Replacing an older entry
  // instead would leave the number in front of the version unchanged, and with it the sorting by
  // age.
  expect(schemaHistory.at(-1), `The tables changed: add '${fingerprint}' at the end of schemaHistory.`).toBe(
    fingerprint,
  )
})
