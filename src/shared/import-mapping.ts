/** For each column of a file the field that it fills, or nothing. */
export type ImportMapping = readonly (string | null)[]

interface MappedField {
  readonly key: string
  readonly label?: string
  readonly required?: boolean
}

export const importFieldLabel = ({ key, label }: MappedField): string =>
  label ?? key.charAt(0).toUpperCase() + key.slice(1).replaceAll('_', ' ')

/** What keeps a mapping from being used. Shown while the person chooses. */
export function validateImportMapping(fields: readonly MappedField[], mapping: ImportMapping): string[] {
  const uses = ({ key }: MappedField) => mapping.filter(field => field === key).length
  return [
    ...fields
      .filter(field => field.required && uses(field) === 0)
      .map(field => `Kolom wajib ${importFieldLabel(field)} belum dipasangkan.`),
    ...fields
      .filter(field => uses(field) > 1)
      .map(field => `Dua kolom file dipasangkan ke ${importFieldLabel(field)}. Pilih salah satu.`),
  ]
}
