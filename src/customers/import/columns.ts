/*
 * Describes the columns that a customer file may have and picks those that the books at hand can
 * store. Both exports filter the one list `columns`, whose order they keep. An entry with a
 * `table` is offered only where that table exists; an entry without one is always offered to the
 * customer import. The list is declared below the functions that use it, which works because they
 * read it when called, after the module has loaded. Only name and phone are required by the list
 * itself, the phone because it identifies the customer on a repeated import.
 */
import { type AppDatabase, hasContractTable } from '../../core/database'
import type { ImportColumn } from '../../documents/imports/importer'
import { nameTitles, phoneTitles } from '../../documents/imports/person-titles'

/** A balance can be imported where the books have the table that keeps it. */
export const customerImportColumns = (db: AppDatabase): ImportColumn[] =>
  columns.filter(({ table }) => !table || hasContractTable(db, table))

/** For a file that says no more than who owes what. */
export function receivableImportColumns(db: AppDatabase): ImportColumn[] {
  // Without the table there is nowhere to put a debt, so the answer is an empty list and not the
  // name and phone alone. Otherwise four columns remain: nama and telepon because they are
  // required, saldo_piutang and jatuh_tempo because they belong to receivables. The balance
  // becomes required here, since a row without it would say nothing in such a file, while the due
  // date stays optional. The spread makes a copy for that: setting the flag on the shared entry
  // would make the balance compulsory in the ordinary customer import as well.
  if (!hasContractTable(db, 'receivables')) return []
  return columns
    .filter(({ required, table }) => required || table === 'receivables')
    .map(column => (column.key === 'saldo_piutang' ? { ...column, required: true } : column))
}

// biome-ignore format: a table
const columns: readonly (ImportColumn & { table?: string })[] = [
  {
    key: 'nama', label: 'Nama pelanggan', required: true,
    aliases: [...nameTitles, 'customer'],
    extendedAliases: ['customer_name', 'nama_customer', 'nama_konsumen', 'konsumen', 'full_name', 'contact_name',
      'nama_kontak'],
    hint: 'Teks, maks. 120 huruf', example: 'Siti Aminah',
  },
  {
    key: 'telepon', label: 'Nomor HP', required: true, keepAsText: true,
    aliases: phoneTitles,
    extendedAliases: ['mobile_number', 'phone_number', 'mobile', 'contact_number', 'cell_phone'],
    hint: '08xx, 62xx, atau +62xx', example: '0812-3456-7890',
    note: 'Nomor HP dipakai untuk mengenali pelanggan; impor ulang dengan nomor sama akan memperbarui data. Disimpan dalam bentuk +62…',
  },
  {
    key: 'email', label: 'E-mail',
    aliases: ['e_mail', 'surel'],
    extendedAliases: ['email_address', 'alamat_email'],
    hint: 'Teks, maks. 120 huruf', example: 'siti@example.com', note: 'Boleh kosong',
  },
  {
    key: 'alamat',
    aliases: ['address'],
    extendedAliases: ['full_address', 'alamat_lengkap', 'street_address', 'address_line', 'domisili'],
    hint: 'Teks, maks. 500 huruf', example: 'Jl. Melati 5, Bandung', note: 'Boleh kosong',
  },
  {
    key: 'catatan',
    aliases: ['notes', 'note', 'keterangan'],
    extendedAliases: ['remarks', 'memo', 'comment', 'comments'],
    hint: 'Teks, maks. 2000 huruf', example: 'Suka pewangi lavender', note: 'Boleh kosong',
  },
  {
    key: 'tanggal_lahir',
    aliases: ['tgl_lahir', 'birthday', 'birth_date', 'ulang_tahun', 'lahir'],
    extendedAliases: ['date_of_birth', 'dob', 'birthdate', 'tanggal_ulang_tahun', 'tgl_ultah'],
    hint: 'dd/mm/yyyy', example: '17/08/1990', note: 'Untuk ucapan ulang tahun. Kosong = tidak diubah',
  },
  {
    key: 'grup', label: 'Grup harga',
    aliases: ['group', 'customer_group', 'grup_harga', 'kelompok', 'golongan'],
    extendedAliases: ['customer_group_name', 'customer_type', 'tipe_pelanggan', 'kategori_pelanggan',
      'membership_level', 'level_member', 'tier'],
    hint: 'Teks, maks. 40 huruf', example: 'GROSIR', note: 'Grup harga. Boleh kosong',
  },
  {
    key: 'limit_kredit',
    aliases: ['credit_limit', 'limit', 'batas_kredit'],
    extendedAliases: ['credit_limit_amount', 'plafon', 'plafon_kredit', 'batas_piutang'],
    hint: 'Angka tanpa Rp, boleh 500.000', example: '500000', note: 'Batas piutang. Kosong = tidak diubah',
  },
  {
    key: 'poin', table: 'loyalty_ledger',
    aliases: ['points', 'point', 'poin_member', 'saldo_poin'],
    extendedAliases: ['loyalty_points', 'reward_points', 'total_points', 'jumlah_poin', 'sisa_poin', 'point_balance'],
    hint: 'Bilangan bulat', example: '120', note: 'Saldo awal poin. Impor ulang tidak menambah dua kali',
  },
  {
    key: 'saldo_deposit', table: 'customer_credits',
    aliases: ['deposit', 'saldo', 'store_credit', 'saldo_member'],
    extendedAliases: ['deposit_balance', 'prepaid_balance', 'saldo_titipan'],
    hint: 'Angka tanpa Rp, boleh 50.000', example: '50000',
    note: 'Saldo awal deposit. Impor ulang tidak menambah dua kali',
  },
  {
    key: 'saldo_piutang', table: 'receivables',
    aliases: ['piutang', 'opening_balance', 'saldo_awal_piutang', 'hutang'],
    extendedAliases: ['sisa_piutang', 'total_piutang', 'outstanding', 'outstanding_balance', 'receivable',
      'accounts_receivable', 'amount_due', 'sisa_tagihan', 'total_hutang', 'sisa_hutang', 'unpaid_amount', 'utang'],
    hint: 'Angka tanpa Rp, boleh 75.000', example: '75000',
    note: 'Piutang lama yang belum dibayar. Impor ulang tidak membuat piutang kedua',
  },
  {
    key: 'jatuh_tempo', table: 'receivables',
    aliases: ['due_date', 'tempo', 'tanggal_jatuh_tempo'],
    extendedAliases: ['due', 'tanggal_tempo', 'tgl_jatuh_tempo', 'payment_due_date'],
    hint: 'dd/mm/yyyy', example: '31/12/2026', note: 'Untuk piutang. Boleh kosong',
  },
]
