/** In this order: a token inside an address or a quotation has to go before the rules that would cut it apart. */
const redactions: [RegExp, string][] = [
  // Values in web addresses; their names stay
  [/([?&][\w.[\]-]+=)[^&\s#"'<>]+/g, '$1…'],
  // Keys and tokens
  [/\bBearer\s+[\w.~+/=-]+/gi, 'Bearer <token>'],
  [/\beyJ[\w-]+\.[\w-]+(?:\.[\w-]+)?/g, '<token>'],
  [/\b[A-Fa-f0-9]{32,}\b/g, '<token>'],
  [/\b(?=[A-Za-z0-9_-]*\d)(?=[A-Za-z0-9_-]*[A-Za-z])[A-Za-z0-9_-]{40,}/g, '<token>'],
  // Folders that carry a person's name, and files
  [/[A-Za-z]:\\Users\\(?:[^\\\n"'<>|:*?]{1,64}(?=\\)|[^\\\s]+)/g, '~'],
  [/\/(?:Users|home)\/[^/\s]+/g, '~'],
  [/(?:content:\/\/|\/storage\/|\/sdcard\/)[^\s"']*/g, '<berkas>'],
  [/[\w.+-]+@[\w-]+\.[\w.-]+/g, '<email>'],
  // Quoted texts are mostly what somebody typed
  [/"[^"\n]{1,200}"/g, '"…"'],
  [/“[^”\n]{1,200}”/g, '“…”'],
  [/'[^'\n]{0,100}\s[^'\n]{0,100}'/g, "'…'"],
  [/\b(?:Jl|Jln|Jalan|Gg|Gang|Perum|Komplek|Kompleks)\b\.?\s+[^,;\n"()]{1,80}/g, '<alamat>'],
]

/** Document numbers ("INV-20250305-0001") look like telephone numbers, but support needs them. */
const documentOrPhoneNumber = /\b([A-Z]{2,6}(?:-[A-Z0-9]{1,4})?-\d{8}-\d{3,6})\b|\+?\(?\d[\d\s()-]{7,}\d/g

/** Blackens what could name a person or open a door, before a text is logged or leaves the phone. */
export function redactDiagnosticText(text: string): string {
  return redactions
    .reduce((redacted, [pattern, replacement]) => redacted.replace(pattern, replacement), text)
    .replace(documentOrPhoneNumber, (_, documentNumber?: string) => documentNumber ?? '<angka>')
}
