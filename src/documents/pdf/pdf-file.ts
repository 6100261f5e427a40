import type { PdfPageFormat } from './pdf-page'

/** Four fonts that every reader has, so that none is embedded. */
const baseFonts = ['Courier', 'Courier-Bold', 'Helvetica-Bold', 'Helvetica']
const firstPageObject = 3 + baseFonts.length

/** The pages' drawing commands as a file; they hold only ASCII, so that each character is a byte. */
export function buildPdfFile(pages: readonly string[], format: PdfPageFormat): Uint8Array<ArrayBuffer> {
  const pageNumbers = pages.map((_, index) => firstPageObject + 2 * index + 1)
  const kids = pageNumbers.map(number => `${number} 0 R`).join(' ')
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${kids}] /Count ${pages.length} >>`,
    ...baseFonts.map(
      name => `<< /Type /Font /Subtype /Type1 /BaseFont /${name} /Encoding /WinAnsiEncoding >>`,
    ),
    ...pages.flatMap((content, index) => [
      `<< /Length ${content.length} >>\nstream\n${content}endstream`,
      pageObject(format, pageNumbers[index] - 1),
    ]),
  ]
  return Uint8Array.from<string>(joinObjects(objects), character => character.charCodeAt(0))
}

function pageObject({ width, height }: PdfPageFormat, contentNumber: number): string {
  const fonts = baseFonts.map((_, index) => `/F${index + 1} ${index + 3} 0 R`).join(' ')
  return `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${width} ${height}] /Resources << /Font << ${fonts} >> >> /Contents ${contentNumber} 0 R >>`
}

/** Readers find each object by its place in the file, listed at the end. */
function joinObjects(objects: readonly string[]): string {
  // Four bytes that are no text tell mail programs to leave the file as it is.
  let file = '%PDF-1.4\n%\xE2\xE3\xCF\xD3\n'
  const places = objects.map((object, index) => {
    const place = String(file.length).padStart(10, '0')
    file += `${index + 1} 0 obj\n${object}\nendobj\n`
    return `${place} 00000 n \n`
  })
  const count = objects.length + 1
  return [
    file,
    `xref\n0 ${count}\n0000000000 65535 f \n${places.join('')}`,
    `trailer\n<< /Size ${count} /Root 1 0 R >>\n`,
    `startxref\n${file.length}\n%%EOF\n`,
  ].join('')
}
