/*
 * Checks how reliefs are read: their order, labels, filters and the lookup by id. Rows are
 * inserted directly, so that status, form and age can be chosen without a request or a chair.
 */
import { expect, test } from 'vitest'
import { insertRow } from '../../../core/database'
import type { NewRow } from '../../../core/schema/rows'
import { aGroup } from '../../../testing/group'
import { saveFeeCatalogEntry } from '../../members/fees/fees'
import { createMemberFromForm } from '../../members/save-member'
import { getVivovRelief, listVivovReliefs, reliefLabel } from './reliefs'

test('those that wait come first, each with its member and fee', async () => {
  const { db, context } = await aGroup()
  saveFeeCatalogEntry(context, { label: 'keamanan', mandatory: true, prices: {}, everyMonths: 1 })
  const budi = createMemberFromForm(context, { code: 'C-1', name: 'Budi' })
  const ani = createMemberFromForm(context, { code: 'C-2', name: 'Ani' })
  // The id also serves as creation time, so a higher id is a newer relief.
  const add = (id: string, member_id: string, row: Partial<NewRow<'vivov_reliefs'>>) =>
    insertRow(db, 'vivov_reliefs', {
      id,
      member_id,
      fee_code: 'keamanan',
      mode: 'FREE',
      reason: 'Sakit',
      status: 'DISETUJUI',
      created_at: id,
      updated_at: id,
      ...row,
    })
  // The oldest row, yet listed first because it waits. Its fee is not in the catalogue, so the
  // label falls back to the code.
  add('1', budi, { status: 'MENUNGGU', fee_code: 'lama' })
  // 1250 hundredths of a percent read as 12,50%, while the whole 50% below drops its decimals.
  add('2', budi, { mode: 'PERCENT', bps: 1250 })
  add('3', ani, { mode: 'PERCENT', bps: 5000 })
  add('4', ani, { mode: 'AMOUNT', amount_idr: 25_000 })
  // Deleted, so it is missing from the list and not found by its id.
  add('5', ani, { deleted_at: 'x' })
  const labels = (filter?: object) =>
    listVivovReliefs(db, filter).map(relief => `${relief.memberCode} ${reliefLabel(relief)}`)
  expect(labels()).toEqual([
    'C-1 Bebas Lama',
    'C-2 Potongan Rp25.000 Keamanan',
    'C-2 Potongan 50% Keamanan',
    'C-1 Potongan 12,50% Keamanan',
  ])
  expect(labels({ memberId: budi, status: 'DISETUJUI' })).toEqual(['C-1 Potongan 12,50% Keamanan'])
  expect(getVivovRelief(db, '1')).toMatchObject({ contactName: 'Budi', feeLabel: 'lama' })
  expect(() => getVivovRelief(db, '5')).toThrow('Keringanan tidak ditemukan')
})
