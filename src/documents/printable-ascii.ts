const plainLetters: Readonly<Record<string, string>> = {
  A: 'ÀÁÂÃÄÅ',
  a: 'àáâãäå',
  E: 'ÈÉÊË',
  e: 'èéêë',
  I: 'ÌÍÎÏ',
  i: 'ìíîï',
  O: 'ÒÓÔÕÖ',
  o: 'òóôõö',
  U: 'ÙÚÛÜ',
  u: 'ùúûü',
  N: 'Ñ',
  n: 'ñ',
  C: 'Ç',
  c: 'ç',
  // What phones write by themselves, as in Ma’ruf or “Lunas”; a dot in the middle is the program's own.
  "'": '‘’ʼ´',
  '"': '“”„',
  '-': '–—·',
  '.': '…',
  ' ': '\u00a0',
}

const codeOfAccented = new Map(
  Object.entries(plainLetters).flatMap(([plain, accented]) =>
    Array.from(accented, letter => [letter, plain.charCodeAt(0)] as const),
  ),
)

const questionMark = 63

/** For receipt printers and PDF fonts: one code for each character, "?" for what they don't know. */
export function toPrintableAscii(text: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from<string>(text.normalize('NFC'), character => {
    const code = codeOfAccented.get(character) ?? character.codePointAt(0)!
    return code >= 32 && code <= 126 ? code : questionMark
  })
}
