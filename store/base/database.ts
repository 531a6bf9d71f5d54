import { DatabaseSync, type SQLInputValue, type SQLOutputValue, type StatementSync } from 'node:sqlite'

export type SqlValue = SQLInputValue

/** A promise can't be the result of a transaction, which would end before the promise does. */
type Immediate<T> = T extends PromiseLike<unknown> ? never : T

const maxCachedStatements = 600

const SQLITE_CORRUPT = 11
const SQLITE_NOTADB = 26

/** The code of an error of SQLite, whose extended codes carry the plain one in their low byte. */
export const sqliteCode = (error: unknown): number | undefined =>
  error instanceof Error && 'errcode' in error && typeof error.errcode === 'number' ? error.errcode & 0xff : undefined

/** Whether the error tells that the file isn't a whole database. */
export const isDamage = (error: unknown): boolean => [SQLITE_CORRUPT, SQLITE_NOTADB].includes(sqliteCode(error) ?? 0)

/**
 * One synchronous connection. Statements are kept prepared by their text, so callers write SQL in place and pass every
 * value as a parameter; a list of ids goes into one parameter as JSON and is read with `json_each`.
 */
export class Database {
  readonly #connection: DatabaseSync
  readonly #statements = new Map<string, StatementSync>()
  #afterCommit: (() => void)[] = []
  /** Whether one of our transactions is open, which SQLite may have ended by itself. */
  #isOpen = false

  /** `timeout` is how many milliseconds a write waits for another connection's. */
  constructor(file: string, options: { readOnly?: boolean; timeout?: number } = {}) {
    this.#connection = new DatabaseSync(file, { timeout: 5_000, ...options, enableForeignKeyConstraints: true })
  }

  /** The first row. The SQL text decides a row's shape, so the caller names it. */
  get<Row extends object>(sql: string, ...values: SqlValue[]): Row | undefined {
    return this.#prepare(sql).get(...values) as Row | undefined
  }

  all<Row extends object>(sql: string, ...values: SqlValue[]): Row[] {
    return this.#prepare(sql).all(...values) as Row[]
  }

  /** How many rows the statement changed. */
  run(sql: string, ...values: SqlValue[]): number {
    return Number(this.#prepare(sql).run(...values).changes)
  }

  /** Runs a script of statements without parameters. */
  execute(script: string): void {
    this.#refuseAfterLoss()
    this.#connection.exec(script)
  }

  /**
   * Runs a synchronous operation as one atomic write. The lock is taken before the first read, so no transaction reads
   * a snapshot that it can't write to. Inside an open transaction only the operation's own writes are undone when it fails.
   */
  transaction<T>(operation: () => Immediate<T>): T {
    return this.#isOpen ? this.#nested(operation) : this.#outermost('BEGIN IMMEDIATE', operation)
  }

  /**
   * A transaction that is on the disk when it ends, as every write before it is then: for what must be known even after a
   * power cut. Only on its own, since a part can't be safe before the whole.
   */
  durableTransaction<T>(operation: () => Immediate<T>): T {
    this.execute('PRAGMA synchronous = FULL')
    try {
      return this.transaction(operation)
    } finally {
      this.execute('PRAGMA synchronous = NORMAL')
    }
  }

  /** Runs several reads against one snapshot. */
  readTransaction<T>(operation: () => Immediate<T>): T {
    return this.#isOpen ? operation() : this.#outermost('BEGIN', operation)
  }

  /**
   * Does what can't be rolled back, such as deleting a file, once the open transaction has committed: at once when none
   * is open, and never when the writes that asked for it are undone.
   */
  afterCommit(action: () => void): void {
    if (this.#isOpen) this.#afterCommit.push(action)
    else action()
  }

  /** Lets SQL call a function of one value that always gives the same result for the same value. */
  defineFunction(name: string, call: (value: SQLOutputValue) => SqlValue): void {
    this.#connection.function(name, { deterministic: true }, call)
  }

  /** Runs an operation that may write to the shadow tables of a full-text index. */
  withWritableShadowTables<T>(operation: () => T): T {
    this.#connection.enableDefensive(false)
    try {
      return operation()
    } finally {
      this.#connection.enableDefensive(true)
    }
  }

  close(): void {
    this.#statements.clear()
    this.#connection.close()
  }

  #outermost<T>(begin: string, operation: () => T): T {
    this.#connection.exec(begin)
    this.#isOpen = true
    let result: T
    try {
      result = operation()
      this.execute('COMMIT')
      this.#isOpen = false
    } catch (error) {
      this.#isOpen = false
      this.#afterCommit = []
      // SQLite has rolled back by itself after some errors, such as a full disk; the first error is the one that tells.
      if (this.#connection.isTransaction) this.execute('ROLLBACK')
      throw error
    }
    for (const action of this.#afterCommit.splice(0)) action()
    return result
  }

  #nested<T>(operation: () => T): T {
    const actionsBefore = this.#afterCommit.length
    this.execute('SAVEPOINT veskbot_repo')
    try {
      const result = operation()
      this.execute('RELEASE veskbot_repo')
      return result
    } catch (error) {
      this.#afterCommit.splice(actionsBefore)
      if (this.#connection.isTransaction) this.execute('ROLLBACK TO veskbot_repo; RELEASE veskbot_repo')
      throw error
    }
  }

  /** What comes after the loss would be kept, each write on its own, though what it belongs to is undone. */
  #refuseAfterLoss(): void {
    if (this.#isOpen && !this.#connection.isTransaction) throw new Error('transaction_lost')
  }

  #prepare(sql: string): StatementSync {
    this.#refuseAfterLoss()
    const cached = this.#statements.get(sql)
    if (cached) return cached
    if (this.#statements.size >= maxCachedStatements) this.#statements.clear()
    const statement = this.#connection.prepare(sql)
    this.#statements.set(sql, statement)
    return statement
  }
}
