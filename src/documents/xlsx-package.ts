import { xmlText } from './xml'
import { buildZipArchive, type ZipEntry } from './zip/zip-writer'

type WorkbookPart = readonly [name: string, xml: string]

const longestSheetName = 31

const package2006 = 'http://schemas.openxmlformats.org/package/2006'
const document2006 = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
export const spreadsheet2006 = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
const spreadsheetType = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

/** What a workbook needs around its worksheets to be one. */
export function packWorkbook(
  sheetNames: readonly string[],
  worksheets: readonly string[],
  moreFormats: readonly string[],
): Uint8Array<ArrayBuffer> {
  const parts: WorkbookPart[] = [
    ['[Content_Types].xml', contentTypesXml(worksheets.length)],
    ['_rels/.rels', relationshipsXml([['officeDocument', 'xl/workbook.xml']])],
    ['xl/workbook.xml', workbookXml(sheetNames)],
    [
      'xl/_rels/workbook.xml.rels',
      relationshipsXml([
        ...worksheets.map((_, index) => ['worksheet', `worksheets/sheet${index + 1}.xml`] as const),
        ['styles', 'styles.xml'],
      ]),
    ],
    ['xl/styles.xml', stylesXml(moreFormats)],
    ...worksheets.map((xml, index) => [`xl/worksheets/sheet${index + 1}.xml`, xml] as const),
  ]
  return buildZipArchive(parts.map(toZipEntry))
}

function toZipEntry([name, xml]: WorkbookPart): ZipEntry {
  return {
    name,
    data: new TextEncoder().encode(`<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n${xml}`),
  }
}

function contentTypesXml(sheetCount: number): string {
  const override = (part: string, type: string) =>
    `<Override PartName="/xl/${part}.xml" ContentType="${spreadsheetType}.${type}+xml"/>`
  const worksheets = Array.from({ length: sheetCount }, (_, index) =>
    override(`worksheets/sheet${index + 1}`, 'worksheet'),
  )
  return [
    `<Types xmlns="${package2006}/content-types">`,
    '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>',
    '<Default Extension="xml" ContentType="application/xml"/>',
    override('workbook', 'sheet.main'),
    ...worksheets,
    override('styles', 'styles'),
    '</Types>',
  ].join('')
}

/** They are numbered from "rId1" in their order. */
function relationshipsXml(relationships: readonly (readonly [type: string, target: string])[]): string {
  const elements = relationships.map(
    ([type, target], index) =>
      `<Relationship Id="rId${index + 1}" Type="${document2006}/${type}" Target="${target}"/>`,
  )
  return `<Relationships xmlns="${package2006}/relationships">${elements.join('')}</Relationships>`
}

function workbookXml(sheetNames: readonly string[]): string {
  const sheets = sheetNames.map((name, index) => {
    const number = index + 1
    return `<sheet name="${xmlText(name.slice(0, longestSheetName))}" sheetId="${number}" r:id="rId${number}"/>`
  })
  return `<workbook xmlns="${spreadsheet2006}" xmlns:r="${document2006}"><sheets>${sheets.join('')}</sheets></workbook>`
}

/** Format 0 is the usual one, 1 bold for titles. */
function stylesXml(moreFormats: readonly string[]): string {
  const cellFormats = [
    '<xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>',
    '<xf numFmtId="0" fontId="1" fillId="0" borderId="0" xfId="0" applyFont="1"/>',
    ...moreFormats,
  ]
  return [
    `<styleSheet xmlns="${spreadsheet2006}">`,
    '<fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><b/><sz val="11"/><name val="Calibri"/></font></fonts>',
    '<fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills>',
    '<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>',
    '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>',
    `<cellXfs count="${cellFormats.length}">${cellFormats.join('')}</cellXfs>`,
    '<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>',
    '</styleSheet>',
  ].join('')
}
