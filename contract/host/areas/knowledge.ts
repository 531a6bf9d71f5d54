import * as z from 'zod'

import { noParams } from '../../common/entries.ts'
import { maxLength } from '../../common/maxLength.ts'
import { MAX_PATH_LENGTH } from '../../common/path.ts'
import type { MethodTable } from '../../rpc/tables.ts'

const text = (limit: number) => z.string().min(1).check(maxLength(limit))
/** What a file or folder was when it became a source: its place alone could have gone to another since. */
const identity = { device: text(64), inode: text(64) }
const vault = z.strictObject({ path: text(MAX_PATH_LENGTH).refine((path) => !path.includes('\0')), ...identity })

export const methods = {
  /** The note apps on this computer, and the folders of notes that they know. */
  'host.knowledge.detect': {
    params: noParams,
    result: z.strictObject({
      obsidian: z.strictObject({
        installed: z.boolean(),
        vaults: z.array(z.strictObject({ name: text(200), path: text(MAX_PATH_LENGTH) })).max(50),
      }),
      notion: z.strictObject({ installed: z.boolean() }),
    }),
  },
  /** The brain is asked once more, by `requestId`, before anything opens. */
  'host.knowledge.openNote': {
    params: z.strictObject({
      requestId: z.uuid(),
      sourceId: z.uuid(),
      vault,
      note: z.strictObject({ relativePath: text(4096), ...identity }),
      /** For folders that no note app keeps. */
      preferReveal: z.boolean().optional(),
    }),
    result: z.discriminatedUnion('method', [
      z.strictObject({ opened: z.literal(true), method: z.literal('obsidian') }),
      z.strictObject({
        opened: z.literal(true),
        method: z.literal('revealed'),
        fallbackReason: z.enum(['document_file', 'obsidian_unavailable', 'duplicate_vault', 'not_in_obsidian']),
      }),
    ]),
  },
  /** Nothing is lost: the person can bring the note back. One that has changed since it was read stays. */
  'host.knowledge.trashNote': {
    params: z.strictObject({ vault, relativePath: text(500), expectedVersion: text(200) }),
    result: z.strictObject({ trashed: z.literal(true) }),
  },
} as const satisfies MethodTable
