/**
 * The condition of a page in the order of insertion, newest first: the rows before the one whose id the parameter
 * `cursor` holds, every row when it is null, and none when no row has that id.
 */
export const insertedBefore = (table: string, cursor: string): string =>
  `${table}.rowid < iif(${cursor} IS NULL, ${2n ** 63n - 1n}, (SELECT earlier.rowid FROM ${table} AS earlier WHERE earlier.id = ${cursor}))`
