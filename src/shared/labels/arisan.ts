export const arisanTexts = { drawNote: 'Dicatat {jam} oleh {nama}. Terlihat di tautan anggota.' } as const
