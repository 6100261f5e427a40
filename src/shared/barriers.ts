/**
 * What a thing needs to reach anybody beyond this phone: a server, as an account does, or books that travel there, as
 * whatever residents see.
 */
export type Need = 'server' | 'sync'

/** Why it reaches nobody. */
export interface Barrier {
  readonly kind: 'NO_SERVER' | 'SAMPLE' | 'SYNC_OFF'
  /** Whether this officer may switch synchronisation on. */
  readonly canSwitchOn: boolean
}

export const barrierTexts: Record<Barrier['kind'], string> = {
  NO_SERVER: 'Aplikasi versi ini belum punya server. Data tetap tersimpan di HP ini.',
  SAMPLE: 'Ini kelompok contoh: tidak ada yang dikirim ke luar HP ini.',
  SYNC_OFF: 'Sinkronisasi belum jalan: yang dicatat di sini tetap di HP ini.',
}
