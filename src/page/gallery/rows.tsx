/*
 * Lays out the kit's rows, cards, chips, notices and photos in sections, closing with a list of
 * 5,000 rows. The content is made up, and the sections are separate components without props. Just
 * `Photos` keeps state: the picked photo, held while the gallery is mounted. An empty `onClick` on
 * a row or card is there to show it as something that can be tapped.
 */
import WalletIcon from 'icon:account_balance_wallet'
import AddIcon from 'icon:add'
import CallReceivedIcon from 'icon:call_received'
import CheckCircleIcon from 'icon:check_circle'
import HouseIcon from 'icon:house'
import CameraIcon from 'icon:photo_camera'
import ReceiptIcon from 'icon:receipt_long'
import ScheduleIcon from 'icon:schedule'
import SwapIcon from 'icon:swap_horiz'
import TimelapseIcon from 'icon:timelapse'
import { useState } from 'react'
import { formatRupiah } from '../../shared/money'
import { Button } from '../buttons/button'
import { Columns, Inline } from '../layout/stacks'
import { PagePhoto, PhotoThumbnail } from '../photos/photo'
import { type PickedPhoto, pickPhoto } from '../photos/pick-photo'
import { BarrierNotice } from '../rows/barrier-notice'
import { EmptyState, EmptyStateText } from '../rows/empty-state'
import { FigureCard, FoldedFigureCard } from '../rows/figure-card'
import { ListRow } from '../rows/list-row'
import { LongList } from '../rows/long-list'
import { NoticeCard } from '../rows/notice-card'
import { ProgressBar } from '../rows/progress-bar'
import { RowBlock, RowGroup, RowHeading } from '../rows/row-group'
import { SectionHeader } from '../rows/section-header'
import { StatusChip } from '../rows/status-chip'
import { LabelValueRow, TabularAmountRow } from '../rows/value-rows'

/** Rows and cards in their states, for the page that shows the whole kit. */
export function RowsGallery() {
  return (
    <>
      <Cards />
      <ListRows />
      <Values />
      <Notices />
      <Photos />
      <Emptiness />
      <SectionHeader title="5.000 baris" />
      <LongList
        label="Warga"
        items={manyHouses}
        keyOf={house => house}
        row={house => (
          <ListRow icon={house} title={`Warga ${house}`} detail="Golongan Rumah" onClick={() => {}} />
        )}
      />
    </>
  )
}

/**
 * Strings from `A-1` to `A-5000`. None occurs twice, so each can be its own key. The list is built
 * when the module loads, before anything is drawn, so `RowsGallery` may use it although it stands
 * further up.
 */
const manyHouses = Array.from({ length: 5000 }, (_, index) => `A-${index + 1}`)

/**
 * The figures are ready-made text here, not amounts to format. The folded card's parts add up to
 * its figure: 450.000 and 12.000.000 make 12.450.000. The progress bar gets 34 and 40 as numbers,
 * which is 85 percent, and its words separately.
 */
function Cards() {
  return (
    <>
      <FigureCard
        icon={<WalletIcon />}
        label="Saldo kas"
        figure="Rp12.450.000"
        detail="Tunai dan 2 rekening"
      />
      <Columns>
        <FigureCard label="Masuk" figure="+Rp3.150.000" tone="success" />
        <FigureCard label="Keluar" figure="-Rp875.000" tone="error" onClick={() => {}} />
      </Columns>
      <FoldedFigureCard label="Saldo kas" figure="Rp12.450.000">
        <LabelValueRow label="Tunai" value="Rp450.000" />
        <LabelValueRow label="Rekening" value="Rp12.000.000" />
      </FoldedFigureCard>
      <FigureCard label="Maret 2025" figure="34 dari 40" onClick={() => {}}>
        <ProgressBar done={34} total={40} label="34 dari 40 rumah lunas" />
      </FigureCard>
    </>
  )
}

/**
 * The rows try different mixes of props: letters, a house number or an icon in front, tones for
 * icon and amount set apart from each other, selected, disabled. One detail is far longer than the
 * rest, to show what a row does with it. The row for the moved fund gets no `onClick`.
 */
function ListRows() {
  return (
    <>
      <SectionHeader title="Baris" trailing={<Button variant="text">Semua</Button>} />
      <RowGroup>
        <ListRow
          icon="S"
          title="Siti Aminah"
          detail="Bendahara · siti"
          trailing={<StatusChip label="Anda" />}
          onClick={() => {}}
        />
        <ListRow icon="C-12" title="Budi Santoso" detail="C-12 · Rumah dihuni" onClick={() => {}} selected />
        <ListRow
          icon={<CallReceivedIcon />}
          iconTone="success"
          title="Vivov warga"
          detail="5 Mar · C-12 Budi Santoso"
          amount="+Rp150.000"
          amountTone="success"
          onClick={() => {}}
        />
        <ListRow
          icon={<ReceiptIcon />}
          iconTone="error"
          title="Gaji satpam"
          detail="4 Mar · Dibayar ke Pak Joko untuk bulan Februari dan Maret, termasuk tunjangan hari raya dan lembur"
          amount="-Rp2.500.000"
          amountTone="error"
          onClick={() => {}}
        />
        <ListRow icon={<SwapIcon />} title="Pindah pos dana" detail="Kas umum ke Sampah" amount="Rp200.000" />
        <ListRow
          icon={<HouseIcon />}
          title="Rumah C-14"
          detail="Tidak bisa dibuka"
          onClick={() => {}}
          disabled
        />
      </RowGroup>
      <SectionHeader title="Status" />
      <Inline>
        <StatusChip label="Lunas" tone="success" icon={<CheckCircleIcon />} />
        <StatusChip label="Sebagian" tone="warning" icon={<TimelapseIcon />} />
        <StatusChip label="Belum bayar" tone="error" icon={<ScheduleIcon />} />
        <StatusChip label="Terkirim" tone="info" />
        <StatusChip label="Dibatalkan" />
      </Inline>
    </>
  )
}

/**
 * The sums hold together, so change them together. Billed 6.000.000 less paid 5.100.000 leaves
 * 900.000, given as a negative amount. Below, 8.100.000 plus 5.100.000 makes the closing
 * 13.200.000; the two small rows, 5.000.000 and 100.000, only split up the money that came in and
 * aren't added again.
 */
function Values() {
  return (
    <>
      <SectionHeader title="Rincian" />
      <RowGroup>
        <RowHeading title="Blok A" detail="34 dari 40 lunas" />
        <RowBlock>
          <LabelValueRow label="Ditagih bulan ini" value={formatRupiah(6000000)} emphasis />
          <LabelValueRow label="Sudah dibayar" value={formatRupiah(5100000)} />
          <LabelValueRow label="Selisih" value={formatRupiah(-900000)} tone="error" />
          <LabelValueRow label="Dibayar ke" value="Toko Bangunan Sumber Rejeki Abadi, Jalan Raya Bogor" />
        </RowBlock>
        <RowBlock>
          <TabularAmountRow label="Saldo awal" value={formatRupiah(8100000)} />
          <TabularAmountRow label="Uang masuk" value={`+ ${formatRupiah(5100000)}`} />
          <TabularAmountRow label="Vivov warga" value={formatRupiah(5000000)} small />
          <TabularAmountRow label="Uang masuk lain" value={formatRupiah(100000)} small />
          <TabularAmountRow label="Saldo akhir" value={formatRupiah(13200000)} bold />
        </RowBlock>
      </RowGroup>
    </>
  )
}

/**
 * The barrier that can be switched on comes with `onSwitchOn`; the other two say `canSwitchOn:
 * false` and get no handler. The first progress bar has a total, 120 of 300 or 40 percent; the
 * second has none, for work whose length isn't known.
 */
function Notices() {
  return (
    <>
      <SectionHeader title="Pemberitahuan" />
      <NoticeCard tone="warning">
        Saldo pos dana kurang. Rp250.000 dipinjam dari Kas umum. Perlu persetujuan Ketua.
      </NoticeCard>
      <NoticeCard tone="error" title="Ketua minta perbaiki" action={<Button>Buka laporan</Button>}>
        Nota belanja konsumsi rapat belum difoto.
      </NoticeCard>
      <NoticeCard tone="info">Ketua memeriksa di HP-nya.</NoticeCard>
      <BarrierNotice barrier={{ kind: 'NO_SERVER', canSwitchOn: false }} />
      <BarrierNotice barrier={{ kind: 'SAMPLE', canSwitchOn: false }} />
      <BarrierNotice
        barrier={{ kind: 'SYNC_OFF', canSwitchOn: true }}
        title="Warga belum menerima kabar ini."
        urgent
        onSwitchOn={() => {}}
      />
      <ProgressBar done={120} total={300} label="Memeriksa 120 dari 300 baris…" />
      <ProgressBar done={0} label="Menghubungi server…" />
    </>
  )
}

/**
 * One picked photo feeds three views: the thumbnail in the row, a larger one and the page photo.
 * They read the same bytes, so a new pick changes them all. Before the first pick, `leading` is
 * undefined and the latter two aren't drawn.
 */
function Photos() {
  const [picked, setPicked] = useState<PickedPhoto>()
  // When `pickPhoto` brings back null or undefined, the photo from before stays.
  const pick = async () => setPicked((await pickPhoto()) ?? picked)
  // The size is in units of 1024 bytes and rounded: 153,600 bytes read `150 kB`, fewer than 512
  // read `0 kB`. The second row passes a path as text where the others pass bytes.
  return (
    <>
      <SectionHeader title="Foto" />
      <RowGroup>
        <ListRow
          leading={picked && <PhotoThumbnail photo={picked.bytes} label="Foto nota" />}
          icon={<CameraIcon />}
          title="Foto nota"
          detail={picked ? `${Math.round(picked.bytes.length / 1024)} kB` : 'Belum ada foto nota.'}
          action={
            <Button variant="text" onClick={pick} testId="photo-pick">
              {picked ? 'Ganti' : 'Tambah'}
            </Button>
          }
        />
        <ListRow
          leading={<PhotoThumbnail photo="photos/elsewhere.jpg" label="Bukti bayar" />}
          title="Bukti bayar"
          detail="Tersimpan di HP lain"
        />
      </RowGroup>
      {picked && (
        <PhotoThumbnail photo={picked.bytes} label="Foto nota" size={96} opens testId="photo-thumb" />
      )}
      {picked && <PagePhoto photo={picked.bytes} label="Foto nota" maxHeight={220} />}
    </>
  )
}

/**
 * Two ways to say that nothing is there: with an icon and a button for the first step, or just a
 * line of text.
 */
function Emptiness() {
  return (
    <>
      <SectionHeader title="Kosong" />
      <EmptyState
        icon={<HouseIcon />}
        text="Belum ada rumah. Tambah per blok sekaligus, tempel daftar dari grup WA, atau impor dari Excel."
      >
        <Button variant="filled" icon={<AddIcon />}>
          Tambah
        </Button>
      </EmptyState>
      <EmptyStateText text="Tidak ada yang belum bayar 3 bulan atau lebih." />
    </>
  )
}
