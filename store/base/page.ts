import { type Page, PageSchema } from '#contract/common/page.ts'

import type { Database, SqlValue } from './database.ts'

/** A column or SQL expression and the value it must have; null matches NULL. */
export type Filter = readonly [column: string, value: SqlValue]

export interface PageQuery {
  /** A table name or a sub-query in parentheses. */
  table: string
  columns: string
  timeColumn: string
  page: Page
  filters?: readonly Filter[]
  /** What the cursor's row must still satisfy: fewer than `filters` lets a page go on from a row that has left them. */
  cursorFilters?: readonly Filter[]
}

export const defaultPageLimit = 50

/** How many rows a caller gets who asks for so many: one at least, and never more than `max`. */
export const limited = (limit: number, max: number): number => Math.min(Math.max(limit, 1), max)

/** One page of rows, newest first; rows of one time come in descending order of their ids. */
export function readPage<Row extends object>(database: Database, query: PageQuery): Row[] {
  const { table, columns, timeColumn, filters = [], cursorFilters = filters } = query
  const { before, limit = defaultPageLimit } = PageSchema.parse(query.page)
  const predicates = filters.map(equals)
  const values = filters.flatMap(bound)
  if (before !== undefined) {
    const cursorPredicates = ['id = ?', ...cursorFilters.map(equals)]
    const cursor = database.get<{ time: string }>(
      `SELECT ${timeColumn} AS time FROM ${table} WHERE ${cursorPredicates.join(' AND ')}`,
      before,
      ...cursorFilters.flatMap(bound),
    )
    if (!cursor) return []
    predicates.push(`(${timeColumn}, id) < (?, ?)`)
    values.push(cursor.time, before)
  }
  const where = predicates.length > 0 ? `WHERE ${predicates.join(' AND ')}` : ''
  return database.all<Row>(
    `SELECT ${columns} FROM ${table} ${where} ORDER BY ${timeColumn} DESC, id DESC LIMIT ?`,
    ...values,
    limit,
  )
}

/** Written out like this and not as "IS ?", which no partial index could serve. */
const equals = ([column, value]: Filter): string => (value === null ? `${column} IS NULL` : `${column} = ?`)
const bound = ([, value]: Filter): SqlValue[] => (value === null ? [] : [value])
