import * as z from 'zod'

import { IdSchema } from '#contract/common/id.ts'

/** The number of the last row that a walk over an import's files has reached. */
const after = z.int().min(0)

/** What the process that owns the database asks of the clean-up, one step each. */
export const CleanupRequestSchema = z.discriminatedUnion('kind', [
  /** Deletes the next messages of an import, and its topics once none are left. */
  z.strictObject({ kind: z.literal('import'), id: IdSchema }),
  /** Goes on with a rebuild of the search index. */
  z.strictObject({ kind: z.literal('search') }),
  z.strictObject({ kind: z.literal('attachments'), id: IdSchema, after }),
  z.strictObject({ kind: z.literal('sessions'), id: IdSchema, after }),
  z.strictObject({ kind: z.literal('clearSessions'), ids: z.array(IdSchema) }),
  z.strictObject({ kind: z.literal('close') }),
])
export type CleanupRequest = z.infer<typeof CleanupRequestSchema>
export type CleanupStep = Exclude<CleanupRequest, { kind: 'close' }>

export type CleanupResult =
  | { kind: 'import'; finish: boolean }
  | { kind: 'search' | 'clearSessions' }
  /** Without a cursor the walk has ended; a page may well have a cursor and no files. */
  | { kind: 'attachments'; cursor?: number; files: { path: string; botId: string }[] }
  | { kind: 'sessions'; cursor?: number; ids: string[]; files: { file: string; botId: string }[] }
  /** Another connection was writing: nothing has changed. */
  | { kind: 'busy' }
  | { kind: 'failed' }
