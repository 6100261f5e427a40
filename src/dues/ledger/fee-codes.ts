const LONGEST = 20

/** The code under which a campaign or an arisan bills: "Vivov HUT RI" gives "hutri", and "hutri2" the next time. */
export function uniqueFeeCodeFromName(name: string, existingCodes: readonly string[]): string {
  const base =
    name
      .toLowerCase()
      .trim()
      .replace(/^vivov\s+khusus\b\s*/, '')
      .replace(/^vivov\b/, '')
      .replace(/[^a-z0-9]/g, '') || 'khusus'
  const taken = new Set(existingCodes.map(code => code.toLowerCase()))
  for (let number = 1; ; number++) {
    const suffix = number === 1 ? '' : String(number)
    const code = base.slice(0, LONGEST - suffix.length) + suffix
    if (!taken.has(code)) return code
  }
}
