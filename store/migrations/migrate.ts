import { constants, copyFileSync, existsSync, renameSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'

import { DATABASE_SAFETY_COPY } from '#contract/wire/databaseFiles.ts'

import { Database } from '../base/database.ts'
import type { SchemaStep } from './migration.ts'

/** Refuses a database that a newer version of the program has written, without changing a byte of it. */
export function refuseNewer(file: string, migrations: readonly SchemaStep[]): void {
  if (!existsSync(file)) return
  const database = new Database(file, { readOnly: true })
  try {
    const known = new Set(migrations.map(({ number }) => number))
    if (appliedNumbers(database).some((number) => !known.has(number))) throw new Error('database_newer_than_app')
  } finally {
    database.close()
  }
}

/** Brings the schema up to date. Until every step has succeeded, a copy of the database as it was lies beside it. */
export function migrate(database: Database, file: string, migrations: readonly SchemaStep[]): void {
  const applied = new Set(appliedNumbers(database))
  const pending = migrations.filter(({ number }) => !applied.has(number)).sort((a, b) => a.number - b.number)
  const copy = join(dirname(file), DATABASE_SAFETY_COPY)
  // A copy that is there already is from an update that was cut off, and holds the older state.
  if (pending.length > 0 && applied.size > 0 && !existsSync(copy)) copyDatabase(database, file, copy)
  database.execute(
    'CREATE TABLE IF NOT EXISTS schema_migrations (number INTEGER PRIMARY KEY, name TEXT NOT NULL, applied_at TEXT NOT NULL) STRICT',
  )
  // A step that rebuilds a table drops the old one, and with its rows would go all that refers to them. Inside a
  // transaction the pragma does nothing.
  database.execute('PRAGMA foreign_keys = OFF')
  try {
    for (const step of pending) database.transaction(() => apply(database, step))
  } finally {
    database.execute('PRAGMA foreign_keys = ON')
  }
  rmSync(copy, { force: true })
}

function apply(database: Database, { number, name, sql }: SchemaStep): void {
  database.execute(sql)
  const broken = database.get<{ table: string; parent: string }>('PRAGMA foreign_key_check')
  if (broken) throw new Error(`migration_breaks_references: ${name}, from ${broken.table} to ${broken.parent}`)
  database.run('INSERT INTO schema_migrations VALUES (?, ?, ?)', number, name, new Date().toISOString())
}

function appliedNumbers(database: Database): number[] {
  const exists = database.get("SELECT 1 FROM sqlite_schema WHERE name = 'schema_migrations'")
  if (!exists) return []
  return database.all<{ number: number }>('SELECT number FROM schema_migrations').map(({ number }) => number)
}

/** The file alone holds everything once the write-ahead log is empty, and under the write lock it stays so. */
function copyDatabase(database: Database, file: string, copy: string): void {
  const unfinished = `${copy}.tmp`
  const checkpoint = database.get<{ busy: number }>('PRAGMA wal_checkpoint(TRUNCATE)')
  if (checkpoint?.busy) throw new Error('database_busy')
  database.transaction(() => copyFileSync(file, unfinished, constants.COPYFILE_FICLONE))
  renameSync(unfinished, copy)
}
