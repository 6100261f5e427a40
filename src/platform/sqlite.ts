/*
 * Wraps the engine's C functions in connections and prepared statements that take and give
 * JavaScript values. All statements of a connection share its database pointer, one scratch buffer
 * and a set of the pointers still alive. A call binds its values by way of the buffer, steps
 * through the result, copies the columns out of WebAssembly memory and resets the statement.
 * Failed calls go through `fail`, which tells storage trouble from other errors. Closing ends the
 * statements before the database, and whatever is used afterwards throws.
 */
import sqlite3InitModule, { type Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import { AppError } from '../shared/errors'

export type SqlValue = number | string | Uint8Array | null
/**
 * Wider than what comes back: true is stored as 1 and undefined as NULL, and they are read as 1
 * and null.
 */
export type SqlParameter = SqlValue | boolean | undefined
export type SqlRow = Record<string, SqlValue>

export interface SqliteStatement {
  run(values: readonly SqlParameter[]): void
  all(values: readonly SqlParameter[]): SqlRow[]
  finalize(): void
}

export interface SqliteConnection {
  /** Runs one or several statements that take no parameters. */
  exec(sql: string): void
  prepare(sql: string): SqliteStatement
  /** Rows written since the connection opened, those of triggers included. */
  totalChanges(): number
  inTransaction(): boolean
  isOpen(): boolean
  close(): void
}

/* Result codes of a file that can't be opened. */
export const CORRUPT = 11
export const NOT_A_DATABASE = 26

/** The engine saying no, with its extended result code. */
export class SqliteError extends Error {
  /**
   * The low byte is the primary code, the rest narrows it down: 1555 is 6 × 256 + 19, a constraint
   * broken by a primary key.
   */
  constructor(
    readonly resultCode: number,
    message: string,
  ) {
    super(message)
    this.name = 'SqliteError'
  }
}

/** A device that can't store is no fault of the program: the person can mend it. */
export const newStorageError = (detail: string) =>
  new AppError(
    'STORAGE_FAILED',
    'Penyimpanan HP ini penuh atau bermasalah. Kosongkan ruang, lalu coba lagi.',
    detail,
  )

/** Browsers report a full device as a failed write, or as a file that can't be made. */
export const engineError = (code: number, message: string): Error =>
  [IO_ERROR, FULL, CANNOT_OPEN].includes(code % 256)
    ? newStorageError(message)
    : new SqliteError(code, message)

type WasmInstantiate = (
  imports: WebAssembly.Imports,
  done: (instance: WebAssembly.Instance) => void,
) => Record<string, unknown>

/**
 * The engine. Browsers fetch its WebAssembly file themselves; elsewhere the caller hands it over.
 */
export function loadSqlite(wasmFile?: BufferSource): Promise<Sqlite3Static> {
  // The package would install every storage it knows at start; only the pool is used, and by hand.
  Object.assign(globalThis, {
    sqlite3ApiConfig: { disable: { vfs: { kvvfs: true, opfs: true, 'opfs-vfs': true, 'opfs-wl': true } } },
  })
  if (!wasmFile) return sqlite3InitModule()
  // The empty object tells the loader that the instance comes later, through `done`.
  const instantiateWasm: WasmInstantiate = (imports, done) => {
    WebAssembly.instantiate(wasmFile, imports).then(result => done(result.instance))
    return {}
  }
  const init = sqlite3InitModule as unknown as (options: object) => Promise<Sqlite3Static>
  return init({ instantiateWasm })
}

/**
 * An address in WebAssembly memory; 0 stands for none.
 */
type Pointer = number
const OK = 0
/**
 * Primary codes, so an extended one is cut down before the comparison: 778, a failed write, gives
 * 778 % 256 = 10.
 */
const IO_ERROR = 10
const FULL = 13
const CANNOT_OPEN = 14
const ROW = 100
const DONE = 101
const INTEGER = 1
const FLOAT = 2
const TEXT = 3
const BLOB = 4
/**
 * In place of a function that frees the memory: the engine copies the bytes before the bind
 * returns. It must, since the next value overwrites the same scratch memory.
 */
const COPY_NOW = -1
/**
 * Up to this length a plain loop handles ASCII without the encoder or decoder. It counts UTF-16
 * units when writing and bytes when reading.
 */
const SHORT_TEXT = 48

/**
 * The engine's functions as the WebAssembly file exports them. The package's own statement objects
 * check and convert every argument, which doubles the time per row.
 */
interface RawExports {
  sqlite3_prepare_v3(
    db: Pointer,
    sql: Pointer,
    bytes: number,
    flags: number,
    out: Pointer,
    tail: Pointer,
  ): number
  sqlite3_step(statement: Pointer): number
  sqlite3_reset(statement: Pointer): number
  sqlite3_finalize(statement: Pointer): number
  sqlite3_bind_parameter_count(statement: Pointer): number
  sqlite3_bind_null(statement: Pointer, index: number): number
  sqlite3_bind_int(statement: Pointer, index: number, value: number): number
  sqlite3_bind_int64(statement: Pointer, index: number, value: bigint): number
  sqlite3_bind_double(statement: Pointer, index: number, value: number): number
  sqlite3_bind_text(statement: Pointer, index: number, text: Pointer, bytes: number, free: number): number
  sqlite3_bind_blob(statement: Pointer, index: number, data: Pointer, bytes: number, free: number): number
  sqlite3_column_count(statement: Pointer): number
  sqlite3_column_type(statement: Pointer, column: number): number
  sqlite3_column_double(statement: Pointer, column: number): number
  sqlite3_column_text(statement: Pointer, column: number): Pointer
  sqlite3_column_blob(statement: Pointer, column: number): Pointer
  sqlite3_column_bytes(statement: Pointer, column: number): number
  sqlite3_total_changes(db: Pointer): number
  sqlite3_get_autocommit(db: Pointer): number
}

const encoder = new TextEncoder()
const decoder = new TextDecoder()

/** Opens a connection; `vfs` names the storage, none for a database held in memory. */
export function connect(sqlite: Sqlite3Static, path: string, vfs?: string): SqliteConnection {
  const { capi, wasm } = sqlite
  const raw = wasm.exports as unknown as RawExports
  // 0 once closed. Opened before the scratch memory is taken, so a failed opening leaves none
  // behind.
  let db = openPointer()
  let scratch = wasm.alloc(4096) as Pointer
  let scratchBytes = 4096
  // Whoever removes a pointer from here finalizes it, so none is freed twice.
  const statements = new Set<Pointer>()

  function openPointer(): Pointer {
    const scope = wasm.scopedAllocPush()
    try {
      const out = wasm.scopedAllocPtr(1) as unknown as Pointer
      const flags = capi.SQLITE_OPEN_READWRITE | capi.SQLITE_OPEN_CREATE
      const code = capi.sqlite3_open_v2(path, out as never, flags, (vfs ?? null) as never)
      const pointer = wasm.peekPtr(out as never) as Pointer
      if (code !== OK) {
        // A failed opening mostly still gives a handle. It holds the message, so that is read
        // first, and it must be closed all the same.
        const message = pointer ? capi.sqlite3_errmsg(pointer as never) : 'cannot open database'
        capi.sqlite3_close_v2(pointer as never)
        throw engineError(code, `${message} (${path})`)
      }
      capi.sqlite3_extended_result_codes(pointer as never, 1)
      return pointer
    } finally {
      wasm.scopedAllocPop(scope)
    }
  }

  // Reads the connection's latest error, so it has to follow the failed call before another one
  // replaces that error.
  function fail(code: number): never {
    if (!db) throw new SqliteError(code, 'database is closed')
    throw engineError(capi.sqlite3_extended_errcode(db as never) || code, capi.sqlite3_errmsg(db as never))
  }

  // Answers memory for at least so many bytes, twice as many when it has to grow: 5000 asked,
  // 10000 taken. Earlier contents are lost and the address may change, so callers mustn't hold on
  // to an old one.
  function scratchFor(bytes: number): Pointer {
    if (bytes > scratchBytes) {
      const larger = wasm.alloc(bytes * 2) as Pointer // throws when memory is short: the old one must still be there
      wasm.dealloc(scratch as never)
      scratch = larger
      scratchBytes = bytes * 2
    }
    return scratch
  }

  /** Writes the text as UTF-8 into the scratch memory and answers its length in bytes. */
  function writeText(text: string): number {
    // A UTF-16 unit needs at most three bytes in UTF-8; a pair of surrogates needs four for its
    // two units.
    const start = scratchFor(text.length * 3 + 1)
    // Taken only after the allocation: when the memory grows, older views of it are detached.
    const heap = wasm.heap8u()
    if (text.length <= SHORT_TEXT) {
      let i = 0
      for (; i < text.length; i++) {
        const unit = text.charCodeAt(i)
        if (unit > 127) break
        heap[start + i] = unit
      }
      if (i === text.length) return i
    }
    // Starts over from the first character. For "aé" the loop has written one byte, and this
    // writes all three.
    return encoder.encodeInto(text, heap.subarray(start, start + scratchBytes)).written
  }

  function bind(statement: Pointer, index: number, value: SqlParameter): number {
    if (value === null || value === undefined) return raw.sqlite3_bind_null(statement, index)
    if (typeof value === 'string') {
      const bytes = writeText(value)
      // `scratch` is read after `writeText`, which may have replaced it. It is never 0, so an
      // empty text stays a text and doesn't become NULL.
      return raw.sqlite3_bind_text(statement, index, scratch, bytes, COPY_NOW)
    }
    if (typeof value === 'number') {
      if (!Number.isInteger(value)) return raw.sqlite3_bind_double(statement, index, value)
      // The cheapest test for 32 bits.
      if ((value | 0) === value) return raw.sqlite3_bind_int(statement, index, value)
      if (!Number.isSafeInteger(value)) throw new RangeError(`bilangan terlalu besar: ${value}`)
      return raw.sqlite3_bind_int64(statement, index, BigInt(value))
    }
    if (typeof value === 'boolean') return raw.sqlite3_bind_int(statement, index, value ? 1 : 0)
    const start = scratchFor(value.byteLength + 1)
    wasm.heap8u().set(value, start)
    return raw.sqlite3_bind_blob(statement, index, start, value.byteLength, COPY_NOW)
  }

  function readText(statement: Pointer, column: number): string {
    // The text is asked for before its length, as asking may convert it and so change the number
    // of bytes.
    const start = raw.sqlite3_column_text(statement, column)
    const bytes = raw.sqlite3_column_bytes(statement, column)
    const heap = wasm.heap8u()
    if (bytes <= SHORT_TEXT) {
      let text = ''
      let i = start
      for (; i < start + bytes; i++) {
        const unit = heap[i]
        if (unit > 127) break
        text += String.fromCharCode(unit)
      }
      if (i === start + bytes) return text
    }
    return decoder.decode(heap.subarray(start, start + bytes))
  }

  function readColumn(statement: Pointer, column: number): SqlValue {
    switch (raw.sqlite3_column_type(statement, column)) {
      case INTEGER: {
        const value = raw.sqlite3_column_double(statement, column)
        // The column was read as a double, which may be rounded already: 2 ** 53 + 1 arrives as 2
        // ** 53. That is outside the safe range too, so no rounded number slips through.
        if (!Number.isSafeInteger(value)) throw new RangeError(`bilangan terlalu besar: ${value}`)
        return value
      }
      case FLOAT:
        return raw.sqlite3_column_double(statement, column)
      case TEXT:
        return readText(statement, column)
      case BLOB: {
        const start = raw.sqlite3_column_blob(statement, column)
        // `slice` copies. A mere view would change with the next step, when the engine uses its
        // memory again.
        return wasm.heap8u().slice(start, start + raw.sqlite3_column_bytes(statement, column))
      }
      default:
        return null
    }
  }

  function prepare(sql: string): SqliteStatement {
    const scope = wasm.scopedAllocPush()
    let statement: Pointer
    try {
      const out = wasm.scopedAllocPtr(1) as unknown as Pointer
      const bytes = encoder.encode(sql).byteLength
      const text = wasm.scopedAllocCString(sql, false) as Pointer
      // The length includes the closing zero byte. With no place given for the tail, only the
      // first statement of the text is prepared and the rest is ignored.
      const code = raw.sqlite3_prepare_v3(db, text, bytes + 1, 0, out, 0)
      if (code !== OK) fail(code)
      statement = wasm.peekPtr(out as never) as Pointer
    } finally {
      wasm.scopedAllocPop(scope)
    }
    statements.add(statement)
    const parameters = raw.sqlite3_bind_parameter_count(statement)
    let columns: string[] = []

    // Checks that the statement is alive before its pointer reaches the engine. Bindings outlive a
    // reset, so every parameter is bound anew and no value of an earlier call remains.
    function start(values: readonly SqlParameter[]): void {
      if (!statements.has(statement)) throw new Error(`basis data sudah ditutup: ${sql}`)
      if (values.length !== parameters)
        throw new RangeError(`${parameters} parameter diharapkan, ${values.length} diberikan: ${sql}`)
      for (let i = 0; i < parameters; i++) {
        const code = bind(statement, i + 1, values[i])
        if (code !== OK) fail(code)
      }
    }

    function columnNames(): string[] {
      // A schema change prepares the statement anew, and "SELECT *" may then give more columns.
      const count = raw.sqlite3_column_count(statement)
      if (columns.length !== count)
        columns = Array.from({ length: count }, (_, i) => capi.sqlite3_column_name(statement as never, i))
      return columns
    }

    return {
      run(values) {
        start(values)
        let code = raw.sqlite3_step(statement)
        // Rows are thrown away, but the statement must run to its end, for instance with
        // RETURNING.
        while (code === ROW) code = raw.sqlite3_step(statement)
        if (code === DONE) {
          raw.sqlite3_reset(statement)
          return
        }
        try {
          fail(code)
        } finally {
          raw.sqlite3_reset(statement)
        }
      },
      all(values) {
        start(values)
        const rows: SqlRow[] = []
        try {
          let code = raw.sqlite3_step(statement)
          const names = code === ROW ? columnNames() : columns
          for (; code === ROW; code = raw.sqlite3_step(statement)) {
            const row: SqlRow = {}
            // Columns of the same name fall into one, and the last wins; a join needs aliases.
            for (let i = 0; i < names.length; i++) row[names[i]] = readColumn(statement, i)
            rows.push(row)
          }
          if (code !== DONE) fail(code)
        } finally {
          // Also when a column can't be read half-way: a statement left in the middle would keep
          // its read transaction open.
          raw.sqlite3_reset(statement)
        }
        return rows
      },
      finalize() {
        if (statements.delete(statement)) raw.sqlite3_finalize(statement)
      },
    }
  }

  return {
    exec(sql) {
      // No callback, so rows are dropped. What ran before a failing statement stays done, unless a
      // transaction around it is rolled back.
      const code = capi.sqlite3_exec(db as never, sql, 0 as never, 0 as never, 0 as never)
      if (code !== OK) fail(code)
    },
    prepare,
    totalChanges: () => raw.sqlite3_total_changes(db),
    // The engine leaves autocommit mode at BEGIN and returns to it at COMMIT or ROLLBACK.
    inTransaction: () => raw.sqlite3_get_autocommit(db) === 0,
    isOpen: () => db !== 0,
    close() {
      if (!db) return
      // The engine keeps the file open for as long as one of its statements lives.
      for (const statement of statements) raw.sqlite3_finalize(statement)
      // From here on the statements' own `finalize` does nothing, and running them throws.
      statements.clear()
      const code = capi.sqlite3_close_v2(db as never)
      wasm.dealloc(scratch as never)
      // Set before the code is looked at, so the connection counts as closed even when closing
      // reports an error.
      db = 0
      if (code !== OK) throw new SqliteError(code, 'cannot close database')
    },
  }
}
