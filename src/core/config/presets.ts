/*
 * Holds, for each type of business, what set-up adds to the common start: units, categories,
 * modules to switch off, add-ons to suggest and a few settings. The table is plain data; the unit
 * helpers mark whether a unit may be split, and nothing here applies a preset. The rules below it
 * name the modules that a preset may switch and the labels to show for modules and add-ons. The
 * last two constants give the settings keys that belong to the laundry's own two fields.
 */
import { fractionalUnit, type PresetUnit, unit } from './setup'

/** What a type of business adds to the set-up that all share. */
export interface BusinessPreset {
  readonly label: string
  /**
   * Summary, highlights and tips are filled for VIVOV alone; a reader of the other presets has to
   * cope with undefined.
   */
  readonly summary?: string
  readonly highlights?: readonly string[]
  readonly tips?: readonly string[]
  /**
   * Keys of modules to switch off, each taken from presetRules.toggleableModules. An empty list
   * switches nothing off. The type is plain string, so the compiler won't notice a misspelt key.
   */
  readonly modulesOff: readonly string[]
  /**
   * The key also has to stand in presetRules.moduleLabels, or there is no name to show for the
   * add-on. The reason is text for the user, in Indonesian. None of these keys is toggleable, so a
   * suggestion stays apart from modulesOff. UTANG suggests nothing.
   */
  readonly suggestedAddons: readonly { readonly key: string; readonly reason: string }[]
  /**
   * Come on top of the shared units in setup, so a code used there, such as pcs or kg, should not
   * return here. Where several presets share a code they also share the name and the fractional
   * flag: m2 is the fractional Meter persegi for both LAUNDRY and MITRA. Keep it so, since a code
   * that changed its meaning between types would be hard to tell apart.
   */
  readonly units: readonly PresetUnit[]
  /**
   * Added to the shared category Umum, which is why no preset lists it again. An empty list leaves
   * a business with that one.
   */
  readonly categories: readonly string[]
  /**
   * Has three states: true, false and left out. FASHION says false outright, while FNB, RETAIL,
   * WHOLESALE and UTANG leave it out and so express no wish. A plain truth test would merge the
   * last two; compare with undefined where the difference counts.
   */
  readonly allowNegativeStock?: boolean
  /**
   * Stands against the general footer in setup, which thanks for a visit. The same four presets
   * that leave out allowNegativeStock have no footer of their own either.
   */
  readonly receiptFooter?: string
  /**
   * Belongs to the settings key in the tripService constant below. LAUNDRY gives the text NONE,
   * which is a value in its own right and not the same as leaving the field out.
   */
  readonly tripService?: string
  /**
   * Belongs to the settings key in the laundryPayment constant below, and only LAUNDRY fills it.
   */
  readonly laundryPayment?: string
}

/**
 * The keys are the codes of the business types. Partial makes a lookup by an unknown code come
 * back as undefined, in the type as well as at run time, so callers must handle a type without a
 * preset. As an example of how entries differ, KOS switches off purchasing and inventory and so
 * leaves customers, finance and promotions of the five toggleable modules, while FNB has an empty
 * list and leaves all five. Renaming a key changes which code finds the preset, whereas the label
 * may change freely.
 */
export const presets: Readonly<Partial<Record<string, BusinessPreset>>> = {
  LAUNDRY: {
    label: 'Laundry',
    modulesOff: ['purchasing'],
    suggestedAddons: [{ key: 'laundry', reason: 'order cucian, status, nota, dan pengambilan' }],
    units: [unit('Potong', 'ptg'), fractionalUnit('Meter persegi', 'm2')],
    categories: ['Kiloan', 'Satuan', 'Karpet & bedcover', 'Sepatu & tas'],
    allowNegativeStock: true,
    receiptFooter: 'Cucian yang tidak diambil 30 hari di luar tanggung jawab kami.',
    tripService: 'NONE',
    laundryPayment: 'UPFRONT',
  },
  FNB: {
    label: 'Makanan & minuman',
    modulesOff: [],
    suggestedAddons: [
      { key: 'fnb', reason: 'meja, pesanan ke dapur, dan bayar per meja' },
      { key: 'webstore', reason: 'pelanggan pesan sendiri lewat QR di meja' },
    ],
    units: [],
    categories: [],
  },
  RETAIL: {
    label: 'Retail / toko kelontong',
    modulesOff: [],
    suggestedAddons: [{ key: 'loyalty', reason: 'poin & member untuk pelanggan tetap' }],
    units: [],
    categories: [],
  },
  WHOLESALE: {
    label: 'Grosir',
    modulesOff: [],
    suggestedAddons: [{ key: 'crm', reason: 'catat pengiriman barang ke pelanggan' }],
    units: [],
    categories: [],
  },
  FASHION: {
    label: 'Fashion / pakaian',
    modulesOff: [],
    suggestedAddons: [{ key: 'loyalty', reason: 'member & poin untuk pelanggan setia' }],
    units: [unit('Pasang', 'psg'), unit('Kodi', 'kodi')],
    categories: ['Atasan', 'Bawahan', 'Dress & gamis', 'Pakaian anak', 'Sepatu & sandal', 'Tas & aksesoris'],
    allowNegativeStock: false,
    receiptFooter: 'Penukaran barang maks. 3 hari dengan struk & label utuh.',
  },
  BUILDING: {
    label: 'Toko bahan bangunan',
    modulesOff: [],
    suggestedAddons: [{ key: 'crm', reason: 'catat & lacak pengiriman barang ke pelanggan' }],
    units: [
      unit('Sak', 'sak'),
      unit('Batang', 'btg'),
      unit('Lembar', 'lbr'),
      fractionalUnit('Meter', 'm'),
      fractionalUnit('Meter kubik', 'm3'),
      unit('Roll', 'roll'),
      unit('Dus', 'dus'),
      unit('Kaleng', 'klg'),
    ],
    categories: [
      'Semen & pasir',
      'Besi & baja',
      'Kayu & triplek',
      'Cat',
      'Keramik & lantai',
      'Pipa & sanitasi',
      'Listrik',
      'Alat & perkakas',
      'Paku & baut',
    ],
    allowNegativeStock: true,
    receiptFooter: 'Periksa barang saat diterima. Barang yang sudah dibeli tidak dapat dikembalikan.',
  },
  CARWASH: {
    label: 'Cuci motor & mobil',
    modulesOff: ['purchasing'],
    suggestedAddons: [
      { key: 'carwash', reason: 'antrean cuci, catatan kendaraan per plat, dan komisi petugas' },
      { key: 'loyalty', reason: 'member cuci, mis. cuci 10 kali gratis 1' },
    ],
    units: [unit('Unit', 'unit')],
    categories: ['Cuci motor', 'Cuci mobil', 'Paket & salon kendaraan', 'Minuman & snack'],
    allowNegativeStock: true,
    receiptFooter: 'Periksa kendaraan Anda sebelum meninggalkan lokasi. Terima kasih!',
  },
  WORKSHOP: {
    label: 'Bengkel',
    modulesOff: [],
    suggestedAddons: [{ key: 'workshop', reason: 'order servis kendaraan, estimasi, dan mekanik' }],
    units: [unit('Set', 'set'), unit('Botol', 'btl')],
    categories: ['Oli & pelumas', 'Sparepart motor', 'Sparepart mobil', 'Ban & aki', 'Jasa servis'],
    allowNegativeStock: true,
    receiptFooter: 'Garansi servis 7 hari untuk keluhan yang sama. Simpan struk ini.',
  },
  SALON: {
    label: 'Salon & barbershop',
    modulesOff: [],
    suggestedAddons: [
      { key: 'salon', reason: 'jadwal janji temu dan komisi terapis' },
      { key: 'loyalty', reason: 'member & poin pelanggan' },
    ],
    units: [unit('Sesi', 'ssi')],
    categories: ['Potong rambut', 'Perawatan rambut', 'Perawatan wajah', 'Kuku', 'Produk perawatan'],
    allowNegativeStock: true,
    receiptFooter: 'Terima kasih, sampai jumpa di perawatan berikutnya!',
  },
  PET: {
    label: 'Grooming, penitipan & pet shop',
    modulesOff: [],
    suggestedAddons: [
      { key: 'pet', reason: 'grooming, penitipan, kartu hewan & vaksin, dan kedaluwarsa pakan' },
      { key: 'loyalty', reason: 'member & poin pemilik hewan' },
    ],
    units: [unit('Sesi', 'ssi')],
    categories: ['Grooming', 'Penitipan', 'Pakan kering', 'Pasir', 'Aksesoris'],
    allowNegativeStock: true,
    receiptFooter: 'Terima kasih sudah mempercayakan hewan kesayangan Anda kepada kami.',
  },
  JASTIP: {
    label: 'Jasa titip (jastip) & open PO',
    modulesOff: ['purchasing'],
    suggestedAddons: [
      {
        key: 'jastip',
        reason: 'batch, kurs & fee, DP & pelunasan, daftar belanja offline, timbang & ongkir per kg',
      },
    ],
    units: [],
    categories: ['Barang jastip', 'Fee & ongkir'],
    allowNegativeStock: true,
    receiptFooter: 'Terima kasih sudah titip di kami. Cek barang saat diterima.',
  },
  CATERING: {
    label: 'Katering & nasi kotak',
    modulesOff: ['purchasing'],
    suggestedAddons: [
      {
        key: 'catering',
        reason: 'langganan & libur, rekap dapur, resep & belanja, antar & rantang, tagihan kantor, prasmanan',
      },
    ],
    units: [unit('Porsi', 'prs')],
    categories: ['Menu katering', 'Bahan dapur'],
    allowNegativeStock: true,
    receiptFooter: 'Terima kasih sudah memesan. Selamat menikmati.',
  },
  KOS: {
    label: 'Kos, kontrakan & apartemen',
    modulesOff: ['purchasing', 'inventory'],
    suggestedAddons: [
      {
        key: 'kos',
        reason: 'papan kamar, kontrak & perjanjian, tagihan bulanan + meteran, deposit, tautan penghuni',
      },
    ],
    units: [unit('Bulan', 'bln')],
    categories: ['Sewa kamar', 'Biaya kos'],
    allowNegativeStock: true,
    receiptFooter: 'Terima kasih. Simpan kuitansi ini sebagai bukti bayar.',
  },
  VIVOV: {
    label: 'Vivov warga, kas komunitas & rumah ibadah',
    summary: 'Tagihan bulanan, kuitansi, dan buku kas kelompok dalam satu aplikasi.',
    highlights: [
      'Tagihan semua rumah atau anggota dibuat sendiri tiap bulan',
      'Kuitansi dan pengingat dikirim lewat WhatsApp',
      'Saldo kas dan pos dana selalu cocok dengan catatan',
    ],
    tips: [
      'Isi rumah atau anggota dulu, lalu pilih jenis vivovnya.',
      'Catat saldo awal kas sebelum menerima pembayaran pertama.',
    ],
    modulesOff: ['purchasing', 'inventory'],
    suggestedAddons: [
      {
        key: 'vivov',
        reason:
          'tagihan vivov semua rumah, kuitansi, buku kas & pos dana, tutup buku, tautan anggota, laporan kas',
      },
    ],
    units: [unit('Bulan', 'bln')],
    categories: ['Vivov warga', 'Uang masuk lain'],
    allowNegativeStock: true,
    receiptFooter: 'Terima kasih. Simpan kuitansi ini sebagai bukti bayar vivov.',
  },
  UTANG: {
    label: 'Catatan utang & kasbon',
    modulesOff: ['purchasing', 'inventory'],
    suggestedAddons: [],
    units: [],
    categories: [],
  },
  RENTAL: {
    label: 'Rental motor, mobil, kamera & alat',
    modulesOff: ['purchasing'],
    suggestedAddons: [
      {
        key: 'rental',
        reason:
          'unit & stok sewaan, kalender & Bentrok, harga terbaik, verifikasi penyewa, serah terima, uang jaminan, tautan penyewa',
      },
    ],
    units: [unit('Hari', 'hari')],
    categories: ['Sewa unit', 'Biaya sewa lain'],
    allowNegativeStock: true,
    receiptFooter: 'Terima kasih sudah menyewa. Simpan bukti sewa ini sampai unit kembali.',
  },
  LODGING: {
    label: 'Penginapan, homestay, villa & hostel',
    modulesOff: ['purchasing'],
    suggestedAddons: [
      {
        key: 'lodging',
        reason:
          'tipe kamar & tarif, cek kamar & tahan, papan kamar & Bentrok, check-in & buku tamu, tagihan kamar, PBJT, tutup hari',
      },
    ],
    units: [unit('Malam', 'malam')],
    categories: ['Kamar', 'Tambahan', 'Minibar'],
    allowNegativeStock: true,
    receiptFooter: 'Terima kasih sudah menginap. Sampai jumpa lagi.',
  },
  MITRA: {
    label: 'Jasa panggilan',
    modulesOff: [],
    suggestedAddons: [
      {
        key: 'mitra',
        reason:
          'pekerjaan & jadwal teknisi, aset pelanggan, penawaran & persetujuan, garansi, pengingat servis, tautan pelanggan',
      },
    ],
    units: [
      unit('Unit', 'unit'),
      fractionalUnit('Meter', 'm'),
      unit('Titik', 'ttk'),
      unit('Kunjungan', 'kjg'),
      fractionalUnit('Jam', 'jam'),
      fractionalUnit('Meter persegi', 'm2'),
      unit('Paket', 'pkt'),
      unit('Dudukan', 'ddk'),
      unit('Kamar', 'kmr'),
      unit('Buah', 'bh'),
    ],
    categories: ['Jasa servis', 'Sparepart', 'Freon & bahan', 'Biaya kunjungan'],
    allowNegativeStock: true,
    receiptFooter: 'Simpan nota ini sebagai bukti garansi. Terima kasih.',
  },
}

/**
 * The toggleable modules are the same five that setup lists as defaultModules; a module added to
 * one list probably belongs in the other. The labels cover these five and also every add-on that a
 * preset suggests, so a new suggestion needs a label here. The cast widens the labels to string
 * keys, which lets a key from a preset be looked up without a check by the compiler; a key that
 * isn't listed yields undefined at run time.
 */
export const presetRules = {
  /** The modules that a preset switches; it never touches the others. */
  toggleableModules: ['inventory', 'customers', 'purchasing', 'finance', 'promotions'],
  moduleLabels: {
    inventory: 'Stok & Inventori',
    customers: 'Pelanggan',
    purchasing: 'Pembelian & Supplier',
    finance: 'Keuangan',
    promotions: 'Harga & Promo',
    loyalty: 'Loyalitas',
    laundry: 'Laundry',
    fnb: 'F&B / Restoran',
    webstore: 'Toko Online',
    crm: 'CRM & Otomasi',
    carwash: 'Cuci Kendaraan',
    workshop: 'Bengkel',
    salon: 'Salon',
    pet: 'Pet',
    jastip: 'Jastip',
    catering: 'Katering',
    kos: 'Kos',
    vivov: 'Vivov',
    rental: 'Rental',
    lodging: 'Penginapan',
    mitra: 'Mitra (jasa panggilan)',
  } as Readonly<Record<string, string>>,
} as const

/** The settings that a laundry's preset fills. */
export const tripService = { setting: 'laundry.trips' } as const
/**
 * The two values differ in shape: newStore is an object with revenueAt, while the preset's
 * laundryPayment is a bare text such as UPFRONT. They can't stand in for each other.
 */
export const laundryPayment = { setting: 'laundry.payment', newStore: { revenueAt: 'PICKUP' } } as const
