import { version } from '../../package.json'
import { buildSettings } from './build-settings'
import { builtInGroupKinds, type GroupKind } from './group-kinds'
import type { SystemRole } from './labels/access'

/** The edition of the suite that runs: its names, colours and texts. */
export interface EditionProfile {
  readonly id: string
  readonly displayName: string
  readonly androidPackage: string
  /** The theme's colours, light and dark, all come from this one. */
  readonly seedColor: string
  readonly tagline: string
  /** The business type written at set-up. */
  readonly businessType: string
  readonly businessNameLabel: string
  readonly setupSummaryHeading: string
  readonly apiBaseAddress: string
  readonly downloadBaseAddress: string
  readonly version: string
  /** Tells builds of one version apart. */
  readonly versionCode: number
  /** Digits with the country code, without "+". */
  readonly supportWhatsApp: string
  /** The word counted in summaries of stored documents. */
  readonly documentWord: string
  readonly expenseHint: string
  /** In the order in which the roles are explained. */
  readonly roleDescriptions: Readonly<Partial<Record<SystemRole, string>>>
  /** Not offered to new staff; whoever holds such a role keeps it. */
  readonly hiddenRoles: readonly SystemRole[]
  readonly roleLabels: Readonly<Partial<Record<SystemRole, string>>>
  readonly groupKindPicker: GroupKindPicker
}

export interface GroupKindPicker {
  readonly question: string
  readonly options: readonly { value: GroupKind; label: string; description: string }[]
  readonly defaultKind: GroupKind
  readonly note: string
}

export const editionProfileVivov: EditionProfile = {
  id: 'vivov',
  displayName: 'Lumeka Vivov',
  androidPackage: 'com.lumeka.vivov',
  seedColor: '#312E81',
  tagline: buildSettings.slogan,
  businessType: 'VIVOV',
  businessNameLabel: 'Nama kelompok',
  setupSummaryHeading: 'Yang langsung disiapkan untuk kelompok ini',
  apiBaseAddress: buildSettings.apiBaseAddress,
  downloadBaseAddress: buildSettings.downloadBaseAddress,
  version,
  versionCode: buildSettings.buildNumber,
  supportWhatsApp: buildSettings.supportWhatsApp,
  documentWord: 'tagihan',
  expenseHint: 'mis. gaji satpam atau listrik pos ronda',
  roleDescriptions: {
    PETUGAS: 'Penagih keliling: daftar rumah di blok tugasnya, terima tunai, kuitansi, setor ke bendahara.',
    CASHIER: 'Bendahara: tagihan, terima bayar, buku kas, uang keluar, tutup buku.',
    SUPERVISOR: 'Tugas Bendahara + menyetujui keringanan dan uang keluar besar (biasanya Ketua).',
    ADMIN: 'Hampir semua, termasuk pengurus & pengaturan.',
    OWNER: 'Semua akses (pemilik akun).',
  },
  hiddenRoles: ['PELAYAN', 'GUDANG'],
  roleLabels: { CASHIER: 'Bendahara', PETUGAS: 'Penagih' },
  groupKindPicker: {
    question: 'Kelompok Anda apa?',
    options: builtInGroupKinds.map(kind => ({
      value: kind.code,
      label: kind.label,
      description: kind.subtitle,
    })),
    defaultKind: 'LINGKUNGAN',
    note: 'Bisa diganti kapan saja di Pengaturan. Data tidak berubah.',
  },
}

let running: EditionProfile | undefined

/** Page and worker each install the profile as their first step. */
export const AppIdentity = {
  use(profile: EditionProfile) {
    running = profile
  },
  get current(): EditionProfile {
    if (!running) throw new Error('AppIdentity.use(...) belum dipanggil')
    return running
  },
}
