import type * as z from 'zod'

import type { Database, SqlValue } from './database.ts'

/** A row as a parser takes it, its columns named like the record's fields. */
export type Row = Record<string, string | number | null>

/** The select list of these fields: "botId" is read from the column "bot_id". */
export const columns = (...fields: string[]): string =>
  fields.map((field) => (columnOf(field) === field ? field : `${columnOf(field)} AS ${field}`)).join(', ')

/** The same where several tables are joined. */
export const columnsOf = (table: string, ...fields: string[]): string =>
  fields.map((field) => `${table}.${columnOf(field)} AS ${field}`).join(', ')

/** Values by field name. What is absent is stored as NULL, and a boolean as 1 or 0. */
export type Values = Record<string, SqlValue | boolean | undefined>

/** `conflict` is what follows the values, such as "ON CONFLICT DO NOTHING"; the result tells whether a row changed. */
export function insertRow(database: Database, table: string, values: Values, conflict = ''): boolean {
  const fields = Object.keys(values)
  const marks = fields.map(() => '?').join(', ')
  const sql = `INSERT INTO ${table} (${fields.map(columnOf).join(', ')}) VALUES (${marks}) ${conflict}`
  return database.run(sql, ...fields.map((field) => storedValue(values[field]))) > 0
}

/** Changes the row with this id; the result tells whether there is one. */
export function updateRow(database: Database, table: string, id: string, values: Values): boolean {
  const fields = Object.keys(values)
  const assignments = fields.map((field) => `${columnOf(field)} = ?`).join(', ')
  return database.run(`UPDATE ${table} SET ${assignments} WHERE id = ?`, ...fields.map((field) => storedValue(values[field])), id) > 0
}

/** The JSON text of a value, or NULL for one that is absent. */
export const json = (value: unknown): string | null => (value == null ? null : JSON.stringify(value))

export const parseJson = (text: SqlValue | undefined): unknown => (typeof text === 'string' ? JSON.parse(text) : undefined)

/** The same where a damaged text may not take anything else with it: it holds nothing. */
export function readText(text: SqlValue | undefined): unknown {
  try {
    return parseJson(text)
  } catch {
    return undefined
  }
}

/** What a stored text holds, or nothing when that isn't what the schema describes. */
export const readJson = <T>(schema: z.ZodType<T>, text: SqlValue | undefined): T | undefined => schema.safeParse(readText(text)).data

/** The same record without the fields whose value is absent; null is a value. */
export function defined<T extends object>(record: T): { [Field in keyof T]: Exclude<T[Field], undefined> } {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as {
    [Field in keyof T]: Exclude<T[Field], undefined>
  }
}

/** The present time in the one form that is stored, whose order as text is its order in time. */
export const now = (): string => new Date().toISOString()

const columnNames = new Map<string, string>()

function columnOf(field: string): string {
  const known = columnNames.get(field)
  if (known !== undefined) return known
  const name = field.replaceAll(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)
  columnNames.set(field, name)
  return name
}

function storedValue(value: SqlValue | boolean | undefined): SqlValue {
  if (typeof value === 'boolean') return value ? 1 : 0
  return value ?? null
}
