import { bench, describe } from 'vitest'
import { productImporter } from '../../catalog/import/product-importer'
import { inTransaction } from '../../core/database'
import { customerImporter } from '../../customers/import/customer-importer'
import { importMembers } from '../../dues/members/import/member-import'
import { aTable } from '../../testing/files'
import { aNeighbourhood } from '../../testing/neighbourhood'
import type { ImportTable } from '../tabular-file'
import type { Importer } from './importer'
import { applyImport, planImport } from './run'

// Into the books of 1,000 houses. Ten times the rows may take twelve times as long.

const context = await aNeighbourhood()
const options = { warmupIterations: 0, iterations: 3, time: 0, warmupTime: 0 }

const planAndApply = (importer: Importer) => (table: ImportTable) => {
  planImport(context, importer, table)
  applyImport(context, importer, table)
}

const customers = {
  titles: 'nama;telepon;alamat;poin;deposit;piutang',
  line: (n: number) => `Pelanggan ${n};0812${1_000_000 + n};Jl. Melati ${n};120;50.000;75.000`,
}

const imports = {
  'new customers': { ...customers, run: planAndApply(customerImporter) },
  'customers, and the same file again': {
    ...customers,
    run: (table: ImportTable) => [1, 2].map(() => planAndApply(customerImporter)(table)),
  },
  products: {
    titles: 'nama;harga;sku;barcode;stok;satuan;kategori',
    line: (n: number) => `Barang ${n};5.000;S${n};899${n};24;pcs;Rak ${n % 20}`,
    run: planAndApply(productImporter),
  },
  houses: {
    titles: 'kode;nama;hp;tunggakan;titipan',
    line: (n: number) => `Z-${n};Warga ${n};0813${1_000_000 + n};85.000;15.000`,
    run: (table: ImportTable) => importMembers(context, table),
  },
}

for (const [name, { titles, line, run }] of Object.entries(imports)) {
  describe(name, () => {
    for (const length of [500, 5000]) {
      const table = aTable(titles, ...Array.from({ length }, (_, n) => line(n)))
      bench(`${length} rows`, () => undone(() => run(table)), options)
    }
  })
}

/** Each round finds the books as the first did. */
function undone(work: () => void): void {
  const undoing = new Error('undone')
  const failing = () => {
    work()
    throw undoing
  }
  try {
    inTransaction(context.db, failing)
  } catch (error) {
    if (error !== undoing) throw error
  }
}
