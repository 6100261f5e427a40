/** Rates are stored in hundredths of a percent: 1050 is "10,5" in the field. */
export function percentFieldText(hundredths: number | null): string {
  return hundredths === null ? '' : String(hundredths / 100).replace('.', ',')
}

/** None while the field holds no number yet. */
export function percentFromFieldText(text: string): number | null {
  return /\d/.test(text) ? Math.round(Number(text.replace(',', '.')) * 100) : null
}

/** What a percentage field keeps of a keystroke or a paste: three digits, a comma and two digits. */
export function cleanTypedPercent(typed: string): string {
  const [, whole, comma, decimals] = /^(\d{0,3})\d*(,?)(\d{0,2})/.exec(
    typed.replaceAll('.', ',').replace(/[^\d,]/g, ''),
  )!
  return whole + comma + decimals
}
