/*
 * Edits a list of house blocks and counts the houses they stand for. The rows live with the caller
 * as typed text: each edit builds a new array for onChange, and the fields show what comes back as
 * value. Text becomes numbers only in typedRanges, which the count under the rows also uses, so a
 * half-typed row can stay on screen without breaking the total.
 */
import AddIcon from 'icon:add'
import RemoveIcon from 'icon:delete'
import type { HouseRange } from '../../dues/members/house-batch'
import { Button, IconButton } from '../../page/buttons/button'
import { FieldLine } from '../../page/fields/field-frame'
import { TextField } from '../../page/fields/text-field'
import { Note } from '../../page/layout/text'

/** As typed: the numbers may still be missing. */
export interface TypedBlock {
  block: string
  /**
   * Text, not a number, so that a field can be empty while someone types. The inputs below strip
   * everything but digits.
   */
  first: string
  last: string
}

/** The rows that say something. */
export const typedRanges = (blocks: readonly TypedBlock[]): HouseRange[] =>
  blocks
    .map(({ block, first, last }) => ({ block, first: Number(first), last: Number(last) }))
    .filter(({ first, last }) => last > 0 && last >= first)

/**
 * Both ends belong to the range, hence the + 1: 1 to 10 gives 10 houses, 5 to 5 gives one. Blocks
 * of 1 to 10 and 1 to 5 make 15. A row whose last number is empty or below its first was dropped
 * by typedRanges and adds nothing.
 */
export const countHouses = (blocks: readonly TypedBlock[]): number =>
  typedRanges(blocks).reduce((sum, { first, last }) => sum + last - first + 1, 0)

interface SetupBlocksProps {
  /** Some houses are there already. */
  hasMembers: boolean
  value: readonly TypedBlock[]
  onChange: (blocks: TypedBlock[]) => void
}

/** The houses of a neighbourhood, as its officers know them: block by block, from the first number to the last. */
export function SetupBlocks({ hasMembers, value, onChange }: SetupBlocksProps) {
  // Replaces the row at one place and passes the others on untouched. part holds just the edited
  // field, so the rest of that row keeps its text.
  const change = (changed: number, part: Partial<TypedBlock>) =>
    onChange(value.map((row, place) => (place === changed ? { ...row, ...part } : row)))
  // The letter comes from the number of rows: with two rows the next is 65 + 2, a C. From the 26th
  // row on it stays at Z, so it never runs past the alphabet.
  const add = () =>
    onChange([
      ...value,
      { block: String.fromCharCode(65 + Math.min(value.length, 25)), first: '1', last: '10' },
    ])
  // Rows have no id, so their place serves as key and as the end of the test ids.
  return (
    <>
      {value.map(({ block, first, last }, place) => (
        <FieldLine key={place}>
          <TextField
            label="Blok"
            value={block}
            onChange={typed => change(place, { block: typed })}
            kind="code"
            capitalize="characters"
            testId={`setup-block-${place}`}
          />
          <TextField
            label="Dari"
            value={first}
            onChange={typed => change(place, { first: typed.replace(/\D/g, '') })}
            kind="digits"
            maxLength={4}
            testId={`setup-from-${place}`}
          />
          <TextField
            label="Sampai"
            value={last}
            onChange={typed => change(place, { last: typed.replace(/\D/g, '') })}
            kind="digits"
            maxLength={4}
            testId={`setup-to-${place}`}
          />
          <IconButton
            icon={<RemoveIcon />}
            label={`Hapus blok ${block}`}
            onClick={() => onChange(value.filter((_, other) => other !== place))}
          />
        </FieldLine>
      ))}
      <Button variant="text" icon={<AddIcon />} onClick={add} testId="setup-block-add">
        Tambah blok
      </Button>
      <Note testId="setup-count">
        {hasMembers
          ? 'Rumah yang sudah ada tetap. Tambah blok hanya untuk yang belum ada.'
          : `${countHouses(value)} rumah. Nomor yang tidak ada, nama warga, dan golongan bisa diatur sesudahnya. Sudah punya daftar nama di WA atau Excel? Masukkan sesudah ini di tab Warga.`}
      </Note>
    </>
  )
}
