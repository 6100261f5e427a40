/**
 * What the maker fills in for a build: set the VITE_… variable when building. The values here lead nowhere,
 * so that a build without them reaches nobody by accident.
 */
const given: Record<string, string | undefined> = import.meta.env ?? {} // plain Node has no import.meta.env

export const buildSettings = {
  /** Empty for a build without a server; "/" names the site that serves the program. */
  apiBaseAddress: given.VITE_API_BASE_ADDRESS === '/' ? location.origin : (given.VITE_API_BASE_ADDRESS ?? ''),
  /** The folder with the update feeds. The build writes its own beside the program, whose scripts lie in "assets". */
  downloadBaseAddress:
    given.VITE_DOWNLOAD_BASE_ADDRESS || new URL(/* @vite-ignore */ '..', import.meta.url).href,
  /** A later build has a higher one. */
  buildNumber: Number(given.VITE_BUILD_NUMBER ?? 1),
  /** Public pages: terms, privacy, listed businesses. */
  websiteAddress: given.VITE_WEBSITE_ADDRESS || 'https://lumeka.example',
  /** Where receipts invite their readers to; empty when the build names no website. */
  inviteAddress: given.VITE_WEBSITE_ADDRESS || '',
  /** How texts call the public directory of listed businesses. */
  directorySiteName: given.VITE_DIRECTORY_SITE_NAME || 'lumeka.example',
  /** Digits with the country code, without "+". Without them no chat with the team is offered. */
  supportWhatsApp: given.VITE_SUPPORT_WHATSAPP ?? '',
  /** The server's public key for Web Push, in base64url. Without it push is off. */
  pushPublicKey: given.VITE_PUSH_PUBLIC_KEY ?? '',
  /** Of all three officers of the sample group; it opens nothing else. */
  samplePin: given.VITE_SAMPLE_PIN || '9595',
  slogan: given.VITE_SLOGAN || 'Iuran dan kas kelompok, rapi dan terbuka',
} as const
