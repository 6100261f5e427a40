/*
 * Lists the prices chosen for the directory and lets the user reorder, remove or repick them.
 * There is no local copy of the list: each step builds a full array of ids from the `shown` prop
 * and sends it with `showPrices`, and the rows change once the prop does. The sheet works the
 * other way round, keeping its ticks to itself until the main button hands them back to be stored.
 * The best-seller button leaves the choice of items to an action of its own.
 */
import DownIcon from 'icon:arrow_downward'
import UpIcon from 'icon:arrow_upward'
import { useState } from 'react'
import { Button, ButtonRow, IconButton } from '../../../page/buttons/button'
import { SheetFrame } from '../../../page/dialogs/sheet-frame'
import { useAction, useAnswer } from '../../../page/door'
import { MainAction } from '../../../page/frame/bottom-areas'
import { Note } from '../../../page/layout/text'
import { showInfoSnackbar } from '../../../page/messages/messages'
import { EmptyStateText } from '../../../page/rows/empty-state'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { type Close, push } from '../../../page/stack/stack'
import { buildSettings } from '../../../shared/build-settings'
import { listingLimits } from '../../../shared/listing/options'
import { formatRupiah } from '../../../shared/money'
import type { PublicPriceItem } from '../../public-prices'
import { TickRows } from '../choices'
import { RemoveButton, without } from './editor'

const title = `Harga yang tampil di ${buildSettings.directorySiteName}`
const { pricesMax } = listingLimits
const NOTHING_TO_SHOW = 'Belum ada layanan atau produk'

/**
 * A price with the unit "kg" ends in " / kg"; one with an empty or missing unit is the bare
 * amount.
 */
const priceLineOf = ({ price, unit }: PublicPriceItem) => formatRupiah(price) + (unit ? ` / ${unit}` : '')

/** The prices that the directory shows. Every change is stored at once. */
export function PriceList({ shown }: { shown: readonly PublicPriceItem[] }) {
  const show = useAction('listing', 'showPrices')
  // The action answers with how many prices it chose. Only a count of 0 needs a message, since
  // otherwise nothing would tell the user why the list stayed as it was.
  const pickBestSellerPrices = useAction('listing', 'showTopPrices', {
    then: count => count === 0 && showInfoSnackbar(NOTHING_TO_SHOW),
  })
  const ids = shown.map(({ id }) => id)

  // `to` is the place the item shall end up in, counted in the list without it. From a, b, c,
  // moving a to 1 gives b, a, c, and moving c to 1 gives a, c, b.
  function move(id: string, to: number) {
    const others = without(ids, id)
    // `to` must not be negative, as `slice` would then count from the end: moving a to -1 would
    // give b, a, c. The arrows are disabled on the first and last rows to keep it in range.
    show([...others.slice(0, to), id, ...others.slice(to)])
  }
  async function pickPublicPrices() {
    const picked = await push<readonly string[]>(close => <PricePicksSheet chosen={ids} close={close} />)
    // Closing without an answer stores nothing, while saving with no ticks sends an empty array,
    // which is truthy, and so empties the list.
    if (picked) show(picked)
  }
  return (
    <>
      <SectionHeader title={`${title} (maks. ${pricesMax})`} />
      <Note>
        Centang layanan/produk yang harganya ingin Anda tampilkan. "Mulai dari Rp…" dihitung dari yang
        termurah.
      </Note>
      {shown.length === 0 ? (
        <Note testId="pp-prices-empty">Belum ada yang dipilih.</Note>
      ) : (
        <RowGroup testId="pp-prices">
          {shown.map((item, place) => (
            <ListRow
              key={item.id}
              title={item.name}
              detail={priceLineOf(item)}
              testId={`pp-price-row-${item.id}`}
              action={
                <>
                  <IconButton
                    icon={<UpIcon />}
                    label="Naikkan"
                    disabled={place === 0}
                    onClick={() => move(item.id, place - 1)}
                    testId={`pp-price-up-${item.id}`}
                  />
                  <IconButton
                    icon={<DownIcon />}
                    label="Turunkan"
                    disabled={place === shown.length - 1}
                    onClick={() => move(item.id, place + 1)}
                    testId={`pp-price-down-${item.id}`}
                  />
                  <RemoveButton onClick={() => show(without(ids, item.id))} />
                </>
              }
            />
          ))}
        </RowGroup>
      )}
      <ButtonRow>
        <Button onClick={pickPublicPrices} testId="pp-prices-edit">
          {shown.length > 0 ? 'Ubah item' : 'Pilih item'}
        </Button>
        <Button busy={pickBestSellerPrices.busy} onClick={pickBestSellerPrices} testId="pp-prices-top">
          Pilih 5 layanan paling laku
        </Button>
      </ButtonRow>
    </>
  )
}

/**
 * Answers through `close` with the ticked ids; the caller does the storing.
 */
function PricePicksSheet({ chosen, close }: { chosen: readonly string[]; close: Close<readonly string[]> }) {
  const items = useAnswer('listing', 'priceCandidates')
  // `chosen` is only the starting value: later changes of the prop do not reach the ticks while
  // the sheet is open.
  const [ticked, setTicked] = useState(chosen)
  // The title and the button both count the ticks, and `TickRows` is given the same maximum that
  // the title shows. Without candidates the sheet is low and shows a text, and the main button
  // then returns the ids it was opened with.
  return (
    <SheetFrame
      title={`${title} (${ticked.length}/${pricesMax})`}
      tall={items.length > 0}
      onClose={close}
      bottom={
        <MainAction onClick={() => close(ticked)} testId="pp-prices-pick-done">
          Simpan ({ticked.length})
        </MainAction>
      }
    >
      {items.length > 0 ? (
        <TickRows
          label={title}
          options={items.map(item => ({ value: item.id, label: item.name, detail: priceLineOf(item) }))}
          value={ticked}
          onChange={setTicked}
          max={pricesMax}
          testId="pp-price-pick"
        />
      ) : (
        <EmptyStateText text={NOTHING_TO_SHOW} />
      )}
    </SheetFrame>
  )
}
