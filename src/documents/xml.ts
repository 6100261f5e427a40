/** For texts and attribute values in double quotes. */
function xmlEscapeText(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
}

const forbiddenCharacters = /[^\t\n\r\u{20}-\u{D7FF}\u{E000}-\u{FFFD}\u{10000}-\u{10FFFF}]/gu

/** Any text made fit for a document: one control character or half an emoji, and programs refuse the whole file. */
export const xmlText = (text: string): string => xmlEscapeText(text.replace(forbiddenCharacters, ''))

const namedEntities: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

/** What is no reference to a character stays as it stands. */
export function decodeXmlEntities(text: string): string {
  if (!text.includes('&')) return text
  return text.replace(
    /&(?:(amp|lt|gt|quot|apos)|#(\d+)|#x([0-9a-fA-F]+));/g,
    (reference, name, decimal, hex) => {
      if (name) return namedEntities[name]
      const code = decimal ? Number.parseInt(decimal, 10) : Number.parseInt(hex, 16)
      return code <= 0x10ffff ? String.fromCodePoint(code) : reference
    },
  )
}

/** Only from the start of a word: tried at each letter, a long word would take ages. */
const attribute = /(?<![\w.:-])([A-Za-z_][\w.:-]*)\s*=\s*"([^"]*)"/g

/** The attributes of a start tag; of their namespace prefixes only "r:" counts. */
export function parseXmlAttributes(tag: string): Map<string, string> {
  const attributes = new Map<string, string>()
  for (let found = attribute.exec(tag); found; found = attribute.exec(tag)) {
    const [, name, value] = found
    const plainName = name.startsWith('r:') ? name : name.slice(name.lastIndexOf(':') + 1)
    attributes.set(plainName, decodeXmlEntities(value))
  }
  return attributes
}

interface XmlElement {
  /** What stands in the start tag behind the name. */
  readonly tag: string
  readonly content: string
}

/**
 * Finds the elements of one name in document order, whatever their namespace prefix. Spreadsheets never nest an
 * element in one of the same name where this is used, so no tree is needed.
 */
export function xmlElementFinder(name: string): (xml: string) => Generator<XmlElement> {
  // A ">" may stand in a quoted value, a "<" nowhere in a tag: a broken one costs no search to the end of the file.
  const startTag = new RegExp(`<(?:[\\w.-]+:)?${name}(?=[\\s/>])([^"<>]*(?:"[^"<]*"[^"<>]*)*)>`, 'g')
  const endTag = new RegExp(`</(?:[\\w.-]+:)?${name}\\s*>`, 'g')
  return function* (xml) {
    let position = 0
    while (true) {
      startTag.lastIndex = position
      const start = startTag.exec(xml)
      if (!start) return
      position = startTag.lastIndex
      if (start[1].endsWith('/')) {
        yield { tag: start[1], content: '' }
        continue
      }
      endTag.lastIndex = position
      const end = endTag.exec(xml)
      if (!end) return
      const content = xml.slice(position, end.index)
      position = endTag.lastIndex
      yield { tag: start[1], content }
    }
  }
}
