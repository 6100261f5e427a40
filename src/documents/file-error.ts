import { AppError } from '../shared/errors'

/** What a person is told whose file can't be read. */
export const newFileError = (message: string, detail?: string) => new AppError('VALIDATION', message, detail)
