/*
 * Turns the unit cell of an import row into a catalog unit, matching an existing one where it can
 * and otherwise planning a new one. The typed text is compared with the given units, first as it
 * stands and then through the alias table. Nothing is stored here: the outcome is the returned
 * unit, plus errors and warnings pushed onto the row's result.
 */
import type { ImportRowContext } from '../../documents/imports/importer'
import { readTextCell } from '../../documents/imports/row-readers'
import { findImportChoice, type ImportChoices } from '../../documents/imports/text-cells'
import { LONGEST_UNIT_CODE } from '../units-and-categories'
import type { ImportUnit } from './catalog-copy'

const unitAliases: ImportChoices = {
  kg: ['kg', 'kilo', 'kilogram', 'kgs'],
  pcs: ['pcs', 'pc', 'buah', 'bh', 'biji', 'potong', 'ptg', 'helai', 'lembar', 'item'],
  g: ['g', 'gr', 'gram'],
  l: ['l', 'ltr', 'liter', 'litre'],
  ml: ['ml', 'mililiter'],
  m: ['m', 'meter', 'mtr'],
  pak: ['pak', 'pack', 'pck', 'bungkus', 'bks'],
  box: ['box', 'dus', 'kotak', 'karton', 'ctn'],
  botol: ['botol', 'btl', 'bottle'],
  set: ['set'],
  unit: ['unit'],
  porsi: ['porsi', 'prs'],
  gelas: ['gelas', 'cup'],
}

const fractionalUnitCodes = ['kg', 'g', 'l', 'ml', 'm']

const unitAliasKey = (text: string): string | undefined => findImportChoice(text, unitAliases)

/** The one that exists under this name, else under another for the same thing. */
function findImportUnit(units: readonly ImportUnit[], text: string): ImportUnit | undefined {
  const calledBy = (words: readonly string[]) =>
    units.find(({ code, name }) => words.includes(code.toLowerCase()) || words.includes(name.toLowerCase()))
  const usualCode = unitAliasKey(text)
  // The typed word goes first, so a shop that has its own unit "dus" gets that one and not "box".
  // Text without an alias searches an empty list, which matches nothing.
  return calledBy([text.toLowerCase()]) ?? calledBy(usualCode ? unitAliases[usualCode] : [])
}

/** The unit that a row names, a new one if need be. */
export function planImportUnit(units: readonly ImportUnit[], row: ImportRowContext): ImportUnit | undefined {
  const text = readTextCell(row, 'satuan', 40)
  // A blank cell answers undefined without an error, unlike the too long code below.
  if (!text) return undefined
  const known = findImportUnit(units, text)
  if (known) return known
  // With no such unit yet, "dus" gives the new code "box" and stays as its name.
  const code = unitAliasKey(text) ?? text.toLowerCase()
  if (code.length > LONGEST_UNIT_CODE) {
    row.result.errors.push(
      `satuan "${text}" belum ada dan kodenya terlalu panjang (maks. ${LONGEST_UNIT_CODE} huruf) — pakai singkatan, mis. "pcs"`,
    )
    return undefined
  }
  row.result.warnings.push(`satuan baru "${code}" dibuat`)
  return { code, name: text, fractional: fractionalUnitCodes.includes(code) }
}
