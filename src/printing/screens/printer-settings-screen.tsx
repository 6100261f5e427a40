/*
 * Lets the user pick, change, test and let go of a receipt printer, and set the paper width and QR
 * mode. Each choice is saved at once through the same save action, which gets only the field that
 * changed. What is shown turns on two things: whether printerLink exists at all, and whether a
 * printer has been chosen. Without the link there is no main action and no QR section, but the
 * paper width stays.
 */
import BluetoothIcon from 'icon:bluetooth'
import PrintIcon from 'icon:print'
import { Button, ButtonRow } from '../../page/buttons/button'
import { ask, useAction, useAnswer } from '../../page/door'
import { useTask } from '../../page/feedback'
import { RadioRows } from '../../page/fields/choice-rows'
import { MainAction } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { printerLink, printPaper, useHasPrinter } from '../../page/printing'
import { NoticeCard } from '../../page/rows/notice-card'
import { SectionHeader } from '../../page/rows/section-header'

const papers = [
  { value: '58', label: '58 mm', detail: 'Printer saku' },
  { value: '80', label: '80 mm' },
]

/**
 * The const assertion keeps the two values as literal types; without it they would widen to plain
 * strings.
 */
const qrModes = [
  { value: 'IMAGE', label: 'Sebagai gambar', detail: 'Bisa di hampir semua printer' },
  { value: 'NATIVE', label: 'Dibuat oleh printer', detail: 'Lebih cepat, kalau printer mendukung' },
] as const

/** The receipt printer of this phone. The paper's width also lays out what is shared as text. */
export function PrinterSettingsScreen() {
  // The radio rows work with strings and the setting with a number. Any width under 80 shows as
  // 58, so a stored 72 marks the first row, and Number turns the picked value back before saving.
  const { widthMm, qrMode } = useAnswer('printing', 'settings')
  const hasPrinter = useHasPrinter()
  const save = useAction('printing', 'saveSettings').everyTime
  // Saves only when choose() gives something truthy, so a choice that is called off leaves the
  // settings as they were. The word 'chosen' is stored as a mark, not an address.
  const choose = useTask(async () => (await printerLink?.choose()) && save({ mac: 'chosen' }))
  // The link forgets the printer first. If that fails, the save is not reached and the setting
  // stays.
  const letGo = useTask(() => printerLink!.forget().then(() => save({ mac: '' })))
  const printTest = useTask(async () => printPaper(await ask('printing', 'testPaper')))
  const mainAction = hasPrinter ? (
    <MainAction icon={<PrintIcon />} busy={printTest.busy} onClick={() => printTest()} testId="printer-test">
      Cetak tes
    </MainAction>
  ) : (
    <MainAction icon={<BluetoothIcon />} busy={choose.busy} onClick={() => choose()} testId="printer-choose">
      Pilih printer
    </MainAction>
  )
  return (
    <PageFrame title="Printer" testId="printer-settings" bottom={printerLink && mainAction}>
      <PrinterState hasPrinter={hasPrinter} />
      {hasPrinter && (
        <ButtonRow>
          <Button busy={choose.busy} onClick={choose} testId="printer-change">
            Ganti printer
          </Button>
          <Button busy={letGo.busy} onClick={letGo} testId="printer-forget">
            Lepas printer
          </Button>
        </ButtonRow>
      )}
      <SectionHeader title="Lebar kertas" />
      <RadioRows
        label="Lebar kertas"
        options={papers}
        value={widthMm < 80 ? '58' : '80'}
        onChange={width => save({ widthMm: Number(width) })}
        testId="printer-paper"
      />
      {printerLink && (
        <>
          <SectionHeader title="Kode QR" />
          <RadioRows
            label="Kode QR"
            options={qrModes}
            value={qrMode}
            onChange={mode => save({ qrMode: mode })}
            testId="printer-qr"
          />
        </>
      )}
    </PageFrame>
  )
}

const PrinterState = ({ hasPrinter }: { hasPrinter: boolean }) => (
  <NoticeCard tone={hasPrinter ? 'success' : 'info'} testId="printer-state">
    {!printerLink
      ? 'Peramban ini tidak bisa mencetak langsung. Struk dan kuitansi tetap bisa dibagikan.'
      : hasPrinter
        ? 'Printer sudah dipilih.'
        : 'Nyalakan printer dan sambungkan dulu di pengaturan Bluetooth HP. Lalu pilih di sini.'}
  </NoticeCard>
)
