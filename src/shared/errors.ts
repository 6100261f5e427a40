/** The group's rules saying no: the message is shown to the user as it stands. */
export class AppError extends Error {
  constructor(
    readonly code: string,
    message: string,
    /** Technical information for "Detail teknis", never part of the message. */
    readonly detail?: string,
    /** What a form needs to point at the fault; crosses the door with the error. */
    readonly data?: unknown,
  ) {
    super(message)
    this.name = 'AppError'
  }

  override toString(): string {
    return describeAppError(this)
  }
}

/** A refused request to the server. */
export class ApiError extends AppError {
  constructor(
    code: string,
    message: string,
    readonly status: number,
    readonly body: Record<string, unknown>,
  ) {
    super(code, message)
    this.name = 'ApiError'
  }
}

export const newForbiddenError = () =>
  new AppError('FORBIDDEN', 'Anda tidak memiliki akses untuk tindakan ini')

export const newInvalidError = (message: string) => new AppError('INVALID', message)

export const newNotFoundError = (thing: string) => new AppError('NOT_FOUND', `${thing} tidak ditemukan`)

export function describeAppError(error: AppError): string {
  const text = `${error.code}: ${error.message}`
  return error.detail ? `${text} [${error.detail}]` : text
}

/** What the body answers, or the fallback when the group's rules say no to it. */
export function unlessRefused<R, F>(body: () => R, fallback: F): R | F {
  try {
    return body()
  } catch (error) {
    // A full device says nothing about the thing asked for: whoever waits must hear of it.
    if (error instanceof AppError && error.code !== 'STORAGE_FAILED') return fallback
    throw error
  }
}

/** What a person is told of an error. */
export function errorMessageText(error: unknown): string {
  if (error instanceof AppError) return error.message
  return `Terjadi kesalahan: ${error instanceof Error ? error.message : String(error)}`
}

/** For a record of why something failed. */
export const errorText = (error: unknown): string =>
  error instanceof AppError ? error.message : String(error)
