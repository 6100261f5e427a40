import ClearIcon from 'icon:close'
import SearchIcon from 'icon:search'
import { useRef } from 'react'
import { IconButton } from '../buttons/button'
import { useChoice } from './choice'
import styles from './field.module.css'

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
  return (
    <div className={`${styles.box} ${styles.search}`}>
      <SearchIcon />
      <input
        ref={input}
        type="search"
        value={text}
        onChange={event => search(event.target.value)}
        placeholder={label}
        aria-label={label}
        enterKeyHint="search"
        // biome-ignore lint/a11y/noAutofocus: for a page that is opened in order to search
        autoFocus={autoFocus}
        data-testid={testId}
      />
      {text && <IconButton icon={<ClearIcon />} label="Hapus" onClick={clear} />}
    </div>
  )
}

/** The column that scrolls below a field which stays in view above it. */
function listBeside(field: Element | null): Element | null | undefined {
  if (field?.closest('[data-scroll-area]')) return null
  let around = field
  while (around && !around.querySelector('[data-scroll-area]')) around = around.parentElement
  return around?.querySelector('[data-scroll-area]')
}
