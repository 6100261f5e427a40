import AddIcon from '@mui/icons-material/Add'
import RemoveIcon from '@mui/icons-material/DeleteOutlined'
import Button from '@mui/material/Button'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import type { HouseRange } from '../../dues/members/house-batch'
import { TextField } from '../../page/fields/text-field'

/** As typed: the numbers may still be missing. */
export interface TypedBlock {
  block: string
  first: string
  last: string
}

/** The rows that say something. */
export const typedRanges = (blocks: readonly TypedBlock[]): HouseRange[] =>
  blocks
    .map(({ block, first, last }) => ({ block, first: Number(first), last: Number(last) }))
    .filter(({ first, last }) => last > 0 && last >= first)

export const countHouses = (blocks: readonly TypedBlock[]): number =>
  typedRanges(blocks).reduce((sum, { first, last }) => sum + last - first + 1, 0)

interface SetupBlocksProps {
  value: readonly TypedBlock[]
  onChange: (blocks: TypedBlock[]) => void
}

/** The houses of a neighbourhood, as its officers know them: block by block, from the first number to the last. */
export function SetupBlocks({ value, onChange }: SetupBlocksProps) {
  const change = (changed: number, part: Partial<TypedBlock>) =>
    onChange(value.map((row, place) => (place === changed ? { ...row, ...part } : row)))
  const add = () =>
    onChange([
      ...value,
      { block: String.fromCharCode(65 + Math.min(value.length, 25)), first: '1', last: '10' },
    ])
  return (
    <>
      {value.map(({ block, first, last }, place) => (
        <div
          key={place}
          style={{ display: 'grid', gridTemplateColumns: '1fr 1fr 1fr auto', alignItems: 'end', gap: 8 }}
        >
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
            aria-label={`Hapus blok ${block}`}
            title="Hapus blok"
            sx={{ mb: 0.5 }}
            onClick={() => onChange(value.filter((_, other) => other !== place))}
          >
            <RemoveIcon />
          </IconButton>
        </div>
      ))}
      <Button
        startIcon={<AddIcon />}
        onClick={add}
        sx={{ alignSelf: 'flex-start' }}
        data-testid="setup-block-add"
      >
        Tambah blok
      </Button>
      <Typography variant="body2" color="textSecondary" data-testid="setup-count">
        {countHouses(value)} rumah. Nomor yang tidak ada, nama warga, dan golongan bisa diatur sesudahnya.
        Bisa juga tempel daftar dari WA atau impor Excel.
      </Typography>
    </>
  )
}
