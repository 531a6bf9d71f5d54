import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { SidebarKeySchema } from '../sidebar/sidebar.ts'
import { GitOidSchema } from './git.ts'
import { changedPath, ChangesStatusSchema, MAX_CHANGED_FILES } from './status.ts'
import { ChangesTargetFields, ChangesTargetSchema, INVALID_CHANGES_TARGET, isChangesTarget } from './target.ts'

export const ChangesMethods = {
  /** What isn't committed, or what one commit changed. */
  'changes.status': {
    params: z
      .strictObject({
        ...ChangesTargetFields,
        commit: GitOidSchema.optional(),
        /** The last path of the previous page. */
        cursor: changedPath.optional(),
        limit: z.int().min(1).max(MAX_CHANGED_FILES).optional(),
      })
      .refine(isChangesTarget, INVALID_CHANGES_TARGET),
    result: ChangesStatusSchema,
  },
  /** Begins or ends telling of changes in the folder. */
  'changes.watch': {
    params: z.strictObject({ ...ChangesTargetFields, on: z.boolean() }).refine(isChangesTarget, INVALID_CHANGES_TARGET),
    result: ok,
  },
  /** Shows a file in the system's file manager. */
  'changes.reveal': {
    params: z.union([
      z.strictObject({ runId: IdSchema, path: changedPath }),
      z.strictObject({ target: ChangesTargetSchema, path: changedPath }),
    ]),
    result: ok,
  },
} as const satisfies MethodTable

export const ChangesEvents = {
  /** Never carries a text: whoever shows one asks for it again. */
  'changes.changed': z.strictObject({
    conversationKey: SidebarKeySchema.optional(),
    topicId: IdSchema.optional(),
    rootPath: z.string().optional(),
    runId: IdSchema.optional(),
    /** "stats": lines are counted; "turn": a run changed files; "folder": the conversation works in another one. */
    reason: z.enum(['files', 'stats', 'turn', 'review', 'folder']),
  }),
} as const satisfies EventTable
