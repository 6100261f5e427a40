/*
 * Times the import of customers, products and houses at two lengths, so that growth with the
 * number of rows shows. Each kind supplies its titles, a line generator and a run function. Empty
 * books are made beforehand and used up one per call, which keeps their creation out of the
 * timing.
 */
import { bench, describe } from 'vitest'
import { productImporter } from '../../catalog/import/product-importer'
import type { ServiceContext } from '../../core/service-context'
import { customerImporter } from '../../customers/import/customer-importer'
import { importMembers, planMemberImport } from '../../dues/members/import/member-import'
import { aTable } from '../../testing/files'
import { anEmptyNeighbourhood } from '../../testing/neighbourhood'
import { temporaryStorage } from '../../testing/storage'
import type { ImportTable } from '../tabular-file'
import type { Importer } from './importer'
import { applyImport, planImport } from './run'

// Planning and applying, each round in new books. Ten times the rows may take twelve times as long.

const lengths = [500, 5000]
const ROUNDS = 3
/**
 * With no time and no warm-up, the iterations alone decide how often a run is called, and so how
 * many books it uses up.
 */
const options = { iterations: ROUNDS, time: 0, warmupIterations: 0, warmupTime: 0 }

const planAndApply = (importer: Importer) => (context: ServiceContext, table: ImportTable) => {
  planImport(context, importer, table)
  applyImport(context, importer, table)
}

const imports = {
  customers: {
    titles: 'nama;telepon;alamat;poin;deposit;piutang',
    // Adding n to a million keeps the phone numbers equally long and distinct.
    line: (n: number) => `Pelanggan ${n};0812${1_000_000 + n};Jl. Melati ${n};120;50.000;75.000`,
    run: planAndApply(customerImporter),
  },
  products: {
    titles: 'nama;harga;sku;barcode;stok;satuan;kategori',
    // The remainder spreads the products over 20 categories, so most rows meet one that an earlier
    // row named.
    line: (n: number) => `Barang ${n};5.000;S${n};899${n};24;pcs;Rak ${n % 20}`,
    run: planAndApply(productImporter),
  },
  houses: {
    titles: 'kode;nama;hp;tunggakan;titipan',
    line: (n: number) => `Z-${n};Warga ${n};0813${1_000_000 + n};85.000;15.000`,
    // Houses have their own pair of functions instead of an Importer.
    run: (context: ServiceContext, table: ImportTable) => {
      planMemberImport(context, table)
      importMembers(context, table)
    },
  },
}

for (const [name, { titles, line, run }] of Object.entries(imports)) {
  // Two lengths of 3 rounds and 2 extra calls make 10 books.
  const books: ServiceContext[] = []
  // The runner calls once before the warm-up and once before the rounds, to see whether it must wait.
  while (books.length < lengths.length * (ROUNDS + 2))
    books.push(anEmptyNeighbourhood(await temporaryStorage()))
  describe(`importing ${name}`, () => {
    for (const length of lengths) {
      const table = aTable(titles, ...Array.from({ length }, (_, n) => line(n)))
      bench(`${length} rows`, () => run(books.pop()!, table), options)
    }
  })
}
