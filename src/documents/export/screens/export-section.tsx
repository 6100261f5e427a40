/*
 * Shows one row that starts the export and hands the finished file to the share sheet. The export
 * itself runs behind the "documents" door; this component only waits for it.
 */
import TableIcon from 'icon:table'
import { useAction } from '../../../page/door'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { shareFile } from '../../../page/sharing'
import { AppIdentity } from '../../../shared/identity'

/** On the backup screen. */
export function ExportSection() {
  // The sharing hangs on "then", so it starts once the export has delivered its file. While busy
  // is set the row is disabled, which keeps a second tap from starting another export.
  const exportAllDataAndShare = useAction('documents', 'exportAll', {
    then: file => shareFile(file, `Data ${AppIdentity.current.displayName}`),
  })
  return (
    <>
      <SectionHeader title="Ekspor semua data" />
      <RowGroup>
        <ListRow
          icon={<TableIcon />}
          title="Ekspor ke Excel (.zip)"
          detail="Pelanggan, produk, stok, penjualan, order, pengeluaran, piutang + salinan semua tabel. Bisa dibuka di Excel / Google Sheets atau dibawa ke aplikasi lain. PIN tidak ikut. Untuk pindah HP, pakai backup."
          wholeDetail
          disabled={exportAllDataAndShare.busy}
          onClick={exportAllDataAndShare}
          testId="export-all"
        />
      </RowGroup>
    </>
  )
}
