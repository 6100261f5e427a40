/*
 * What lists of people call the columns that all of them have.
 */

const phoneWords = [
  ...['hp', 'handphone', 'ponsel', 'wa', 'whatsapp'],
  ...['telepon', 'telpon', 'telp', 'tlp', 'telephone', 'phone'],
  ...['hp_wa', 'wa_hp', 'hp_whatsapp', 'telp_hp', 'hp_telp', 'telp_wa', 'wa_telp', 'telepon_hp'],
]

/** "HP", "No. Telp", "Nomor WA", and the first of several: "No HP 1". */
export const phoneTitles: readonly string[] = phoneWords
  .flatMap(word => [word, `no_${word}`, `nomor_${word}`, `nomer_${word}`])
  .flatMap(title => [title, `${title}_1`])

const personWords = [
  ...['warga', 'anggota', 'peserta', 'jamaah', 'penghuni', 'pemilik', 'pelanggan', 'member'],
  ...['kepala_keluarga', 'kepala_rumah_tangga'],
]

export const nameTitles: readonly string[] = [
  ...['name', 'nama_lengkap', 'nama_kk', 'nama_orang', 'nama_bapak', 'nama_suami', 'nama_donatur'],
  ...personWords.flatMap(word => [word, `nama_${word}`]),
]
