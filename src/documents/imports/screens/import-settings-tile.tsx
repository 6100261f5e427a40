import UploadIcon from 'icon:upload_file'
import { lazy } from 'react'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { push } from '../../../page/stack/stack'

// Few groups ever open it.
const ImportPage = lazy(async () => ({ default: (await import('./import-page')).ImportPage }))

/** With its heading, on the backup screen. */
export const ImportSettingsTile = () => (
  <>
    <SectionHeader title="Impor data" />
    <RowGroup>
      <ListRow
        icon={<UploadIcon />}
        title="Impor data (Excel/CSV)"
        detail="Pindah dari aplikasi lain: pelanggan, produk, saldo awal"
        onClick={() => push(() => <ImportPage />)}
        testId="settings-import"
      />
    </RowGroup>
  </>
)
