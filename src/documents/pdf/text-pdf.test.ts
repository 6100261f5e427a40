/*
 * Builds PDFs from small documents and checks the file as text. `pdfOf` fills in a heading and a
 * title, so a case gives just what it is about, and `textsOf` picks the drawn strings out of the
 * page streams. Most cases look at which texts come out and in what order; a few pin exact
 * coordinates or the byte offsets that PDF readers rely on.
 */
import { expect, test } from 'vitest'
import { toPrintableAscii } from '../printable-ascii'
import { buildTextPdf, type TextPdf } from './text-pdf'

/** Each character is a byte of the file. */
const pdfOf = (document: Partial<TextPdf>) =>
  Buffer.from(buildTextPdf({ heading: 'RT 05', title: 'LAPORAN', lines: [], ...document })).toString('latin1')

/** The texts on all pages, in the order in which they are drawn. */
const textsOf = (pdf: string) => Array.from(pdf.matchAll(/ Td \((.*)\) Tj ET/g), ([, text]) => text)

test('a receipt is drawn to the point', () => {
  const pdf = pdfOf({
    title: 'KUITANSI 12',
    lines: [{ leftText: 'Iuran (Maret) · lunas', rightText: 'Rp10.000' }],
    compact: true,
  })
  // The amount ends at the right margin: 8 characters of 5.4 points before 379.53 start at 336.33.
  // Brackets are escaped because they delimit strings in a PDF, and the middle dot arrives as "-".
  expect(pdf).toContain(
    [
      'BT /F3 14.0 Tf 40.00 539.28 Td (RT 05) Tj ET',
      '1.20 w 40.00 531.28 m 379.53 531.28 l S',
      'BT /F3 11.0 Tf 40.00 511.28 Td (KUITANSI 12) Tj ET',
      'BT /F1 9.0 Tf 40.00 494.23 Td (Iuran \\(Maret\\) - lunas) Tj ET',
      'BT /F1 9.0 Tf 336.33 494.23 Td (Rp10.000) Tj ET',
    ].join('\n'),
  )
})

test('readers find every object and the whole of each page', () => {
  const pdf = pdfOf({ lines: Array(60).fill({ leftText: 'Iuran' }) })
  const table = Number(/startxref\n(\d+)\n%%EOF\n$/.exec(pdf)?.[1])
  expect(pdf.slice(table)).toMatch(/^xref\n0 11\n0000000000 65535 f \n(\d{10} 00000 n \n){10}trailer\n/)
  const places = Array.from(pdf.slice(table).matchAll(/(\d{10}) 00000 n/g), ([, place]) => Number(place))
  // Each offset in the table must point at the number that opens its object, so `parseInt` at that
  // place gives 1 to 10 in order.
  expect(places.map(place => Number.parseInt(pdf.slice(place), 10))).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10])
  // `/Length` counts up to `endstream`, with the line break before it.
  const streams = Array.from(pdf.matchAll(/\/Length (\d+) >>\nstream\n([\s\S]*?)endstream/g))
  expect(streams.map(([, length]) => Number(length))).toEqual(streams.map(([, , content]) => content.length))
  expect(pdf).toContain('/Kids [8 0 R 10 0 R] /Count 2')
})

// The 110 lines fill three pages. With them filtered out, what remains is the header and footer of
// each page, the footer last because it is appended once the number of pages is known.
test('every page repeats the header and counts itself', () => {
  const lines = Array.from({ length: 110 }, (_, index) => ({ leftText: `Baris ${index}` }))
  const texts = textsOf(pdfOf({ lines, headingDetail: 'Jl. Melati', subtitle: 'Maret', footer: 'Vivov' }))
  expect(texts.filter(text => !text.startsWith('Baris'))).toEqual(
    [1, 2, 3].flatMap(page => [
      'RT 05',
      'Jl. Melati',
      'LAPORAN',
      'Maret',
      `Vivov  -  Halaman ${page} dari 3`,
    ]),
  )
  expect(texts.filter(text => text.startsWith('Baris'))).toEqual(lines.map(line => line.leftText))
  // A single page has the footer without a page number.
  expect(textsOf(pdfOf({ footer: 'Vivov' }))).toEqual(['RT 05', 'LAPORAN', 'Vivov'])
})

test('a long name of the group stays on the paper', () => {
  const heading = 'PAGUYUBAN WARGA PERUMAHAN GRIYA MELATI ASRI RT 05'
  const texts = textsOf(pdfOf({ heading, compact: true }))
  expect(texts).toEqual(['PAGUYUBAN WARGA PERUMAHAN GRIYA', 'MELATI ASRI RT 05', 'LAPORAN'])
})

test('an amount is never covered by the text before it', () => {
  const long = '0123456789'.repeat(8)
  const textsOfLine = (line: object) => textsOf(pdfOf({ lines: [line] })).slice(2)
  // Of 85 characters in a line, the indent takes 2 and the amount 8 and a gap of 2. That leaves
  // 73: 72 of the text and the point that marks the cut.
  expect(textsOfLine({ leftText: long, rightText: 'Rp10.000', indent: 2 })).toEqual([
    `${long.slice(0, 72)}.`,
    'Rp10.000',
  ])
  expect(textsOfLine({ leftText: long.slice(0, 73), rightText: 'Rp10.000', indent: 2 })[0]).toHaveLength(73)
  // Here 85 - 82 leaves 3 characters, too few for a cut text, so the left side is drawn empty and
  // the amount stays whole.
  expect(textsOfLine({ leftText: 'Iuran', rightText: long })).toEqual(['', long])
})

test('a chart without money and boxes for three signers', () => {
  const pdf = pdfOf({
    chart: {
      title: 'Kas',
      firstLabel: 'Uang masuk',
      secondLabel: 'Uang keluar',
      bars: [
        { first: 0, second: 0, label: 'Jan' },
        { first: 0, second: 0, label: 'Feb' },
      ],
    },
    signers: ['Bendahara', 'Ketua', 'Saksi'],
  })
  // With nothing but zeros there is no highest bar to scale by; the heights must still be numbers.
  expect(pdf).toContain(
    '0.19 0.18 0.51 rg 70.92 599.39 82.44 0.00 re f\n0.62 0.62 0.62 rg 153.36 599.39 82.44 0.00 re f\n',
  )
  // The text width of 515.28 makes three slots of 171.76, and each name starts 6 points into its
  // own.
  const startsOfSigners = Array.from(pdf.matchAll(/F4 10.0 Tf (\S+) \S+ Td/g), ([, x]) => x)
  expect(startsOfSigners).toEqual(['46.00', '217.76', '389.52'])
})

test('nobody signs a page on which nothing else stands', () => {
  const chart = {
    title: 'Kas',
    firstLabel: 'Masuk',
    secondLabel: 'Keluar',
    bars: [{ first: 1, second: 2, label: 'Jan' }],
  }
  // Trying 1 to 60 lines moves the end of the list past the page break, with and without a chart
  // in between.
  for (let count = 1; count <= 60; count++) {
    const lines = Array(count).fill({ leftText: 'Iuran' })
    for (const document of [{ lines }, { lines, chart }]) {
      const texts = textsOf(pdfOf({ ...document, signers: ['Bendahara'] }))
      // The title is the last text of the header here, so a signer right behind it would stand
      // alone on a page.
      expect(texts[texts.indexOf('Bendahara') - 1], `after ${count} lines`).not.toBe('LAPORAN')
    }
  }
})

// Accents are dropped even when typed as a separate mark, since the text is composed first. The
// emoji gives one "?" although it is two UTF-16 units.
test('printers and fonts get one known letter for each character', () => {
  const printed = new TextDecoder().decode(
    toPrintableAscii('Café ÑÇ ß😀\t~\x7f Ma’ruf Jose\u0301 · “Nota” 2–3 — habis…'),
  )
  expect(printed).toBe(`Cafe NC ???~? Ma'ruf Jose - "Nota" 2-3 - habis.`)
})
