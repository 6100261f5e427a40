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

/** The unit that a row names: one that exists under this name or another for the same thing, else a new one. */
export function planImportUnit(units: readonly ImportUnit[], row: ImportRowContext): ImportUnit | undefined {
  const text = readTextCell(row, 'satuan', 40)
  if (!text) return undefined
  const calledBy = (words: readonly string[]) =>
    units.find(({ code, name }) => words.includes(code.toLowerCase()) || words.includes(name.toLowerCase()))
  const named = calledBy([text.toLowerCase()])
  if (named) return named
  const usualCode = findImportChoice(text, unitAliases)
  const alike = usualCode && calledBy(unitAliases[usualCode])
  if (alike) return alike

  const code = usualCode ?? text.toLowerCase()
  if (code.length > LONGEST_UNIT_CODE) {
    row.result.errors.push(
      `satuan "${text}" belum ada dan kodenya terlalu panjang (maks. ${LONGEST_UNIT_CODE} huruf) — pakai singkatan, mis. "pcs"`,
    )
    return undefined
  }
  row.result.warnings.push(`satuan baru "${code}" dibuat`)
  return { code, name: text, fractional: fractionalUnitCodes.includes(code) }
}
