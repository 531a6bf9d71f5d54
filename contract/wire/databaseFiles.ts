import * as z from 'zod'

export const DATABASE_FILE = 'veskbot.db'

/** The database as it was before an update of its schema; there until the update has succeeded. */
export const DATABASE_SAFETY_COPY = `${DATABASE_FILE}.before-update`

/**
 * Tells the next brain to put a database aside that can't be read, and what takes its place: the safety copy, or an empty
 * one. Only that start can do it, since until then a process may still have the database open.
 */
export const DATABASE_REPLACEMENT_FILE = `${DATABASE_FILE}.replace`
export const DatabaseReplacementSchema = z.enum(['copy', 'empty'])
export type DatabaseReplacement = z.infer<typeof DatabaseReplacementSchema>
