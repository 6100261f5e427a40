import ClearIcon from '@mui/icons-material/Clear'
import SearchIcon from '@mui/icons-material/Search'
import IconButton from '@mui/material/IconButton'
import InputAdornment from '@mui/material/InputAdornment'
import OutlinedInput from '@mui/material/OutlinedInput'
import { useRef } from 'react'
import { useChoice } from './choice'

interface SearchFieldProps {
  /** Stands inside the empty field: "Cari nama atau HP". */
  label: string
  value: string
  onChange: (value: string) => void
  autoFocus?: boolean
  testId?: string
}

export function SearchField({ label, value, onChange, autoFocus, testId }: SearchFieldProps) {
  const [text, setText] = useChoice(value, onChange)
  const input = useRef<HTMLInputElement>(null)
  const search = (next: string) => {
    setText(next)
    listBeside(input.current)?.scrollTo(0, 0) // the best finds stand first
  }
  const clear = () => {
    search('')
    input.current?.focus()
  }
  const attributes = { 'aria-label': label, 'data-testid': testId, enterKeyHint: 'search' } as const
  return (
    <OutlinedInput
      type="search"
      fullWidth
      value={text}
      onChange={event => search(event.target.value)}
      placeholder={label}
      autoFocus={autoFocus}
      inputRef={input}
      startAdornment={
        <InputAdornment position="start">
          <SearchIcon />
        </InputAdornment>
      }
      endAdornment={
        text && (
          <IconButton onClick={clear} edge="end" aria-label="Hapus" title="Hapus">
            <ClearIcon />
          </IconButton>
        )
      }
      slotProps={{ input: attributes }}
      sx={{
        borderRadius: 7,
        bgcolor: 'background.paper',
        '& input::placeholder': { fontSize: '0.9375rem' }, // says what can be found: all of it should be read
        '& input::-webkit-search-cancel-button': { display: 'none' }, // ours is larger
      }}
    />
  )
}

/** The column that scrolls below a field which stays in view above it. */
function listBeside(field: Element | null): Element | null | undefined {
  if (field?.closest('[data-scroll-area]')) return null
  let around = field
  while (around && !around.querySelector('[data-scroll-area]')) around = around.parentElement
  return around?.querySelector('[data-scroll-area]')
}
