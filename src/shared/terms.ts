import { buildSettings } from './build-settings'

/** What whoever creates a group agrees to: the maker's documents, each by the day from which it holds. */
export const terms = {
  version: 'syarat:2026-10-24;privasi:2026-10-25',
  termsAddress: `${buildSettings.websiteAddress}/syarat-layanan`,
  privacyAddress: `${buildSettings.websiteAddress}/kebijakan-privasi`,
  statement: 'Saya sudah membaca dan menyetujui Syarat Layanan dan Kebijakan Privasi Lumeka',
} as const
