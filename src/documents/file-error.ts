import { AppError } from '../shared/errors'

export const wrongKindOfFile = 'Pilih file .xlsx atau .csv'

/** What a person is told whose file can't be read. */
export const newFileError = (message: string, detail?: string) => new AppError('VALIDATION', message, detail)
