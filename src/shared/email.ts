export const emailPattern = /^[^@\s]+@[^@\s]+\.[^@\s]{2,}$/

const misspeltDomains: Readonly<Record<string, string>> = {
  'gmial.com': 'gmail.com',
  'gmai.com': 'gmail.com',
  'gamil.com': 'gmail.com',
  'gnail.com': 'gmail.com',
  'gmal.com': 'gmail.com',
  'gmaill.com': 'gmail.com',
  'gmail.con': 'gmail.com',
  'gmail.cm': 'gmail.com',
  'gmail.co.id': 'gmail.com',
  'yaho.com': 'yahoo.com',
  'yahoo.con': 'yahoo.com',
  'yahooo.com': 'yahoo.com',
  'yhoo.com': 'yahoo.com',
  'hotmial.com': 'hotmail.com',
  'outlok.com': 'outlook.com',
}

/** The address that was probably meant, when the domain is a known slip of the finger. */
export function suggestEmailFix(text: string): string | undefined {
  const [name, ...rest] = text.trim().toLowerCase().split('@')
  const domain = rest.join('@')
  return name && Object.hasOwn(misspeltDomains, domain) ? `${name}@${misspeltDomains[domain]}` : undefined
}
