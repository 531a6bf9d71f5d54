import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { CanonicalTimeSchema } from '../common/time.ts'
import { FolderIdSchema, MAX_READONLY_FOLDERS } from '../topics/folders.ts'
import { RoutinePreauthInputSchema, RoutinePreauthSchema } from './preauthorization.ts'
import { RoutineTriggerSchema, RoutineTriggersInputSchema } from './trigger.ts'

/** Where runs work. */
export const RoutineWorkplaceSchema = z.discriminatedUnion('kind', [
  /** The Bot's folder of the moment; saving replaces it with the folder itself. */
  z.strictObject({ kind: z.literal('bot') }),
  z.strictObject({
    kind: z.literal('folder'),
    folderId: FolderIdSchema,
    readonly: z.array(FolderIdSchema).max(MAX_READONLY_FOLDERS).optional(),
    /** Where commands start, when that is another one. */
    cwd: FolderIdSchema.optional(),
  }),
])

export const RoutineOutputFolderSchema = z
  .string()
  .trim()
  .min(1)
  .check(maxLength(200))
  .refine(isInside, 'Relative folder inside the primary folder required')

/** On no system may a name hold more than this allows. */
function isInside(folder: string): boolean {
  if (/[\p{Cc}"<>:|?*\\]/u.test(folder) || folder.startsWith('/')) return false
  return folder.split('/').every((segment) => segment.trim() !== '' && !/^\.{1,2}$|[. ]$/.test(segment))
}

/** Where a run puts its results; without a folder into one that is named after the routine. */
export const RoutineOutputSchema = z.strictObject({
  enabled: z.boolean().default(true),
  folder: RoutineOutputFolderSchema.nullable().default(null),
  period: z.enum(['auto', 'day', 'week', 'month']).default('auto'),
})
export const RoutineOutputDefaults = Object.freeze(RoutineOutputSchema.parse({}))

/** A skill of the Bot that is done step by step in place of free instructions. */
export const WorkflowBindingSchema = z.strictObject({ skillId: IdSchema })

const content = {
  botId: IdSchema,
  name: z.string().trim().min(1).check(maxLength(40)),
  instructions: z.string().trim().check(maxLength(4000)),
}
const choices = {
  workplace: RoutineWorkplaceSchema,
  notify: z.enum(['always', 'on_attention', 'never']),
  maxDurationMin: z.int().min(5).max(120),
  carryLastResult: z.boolean(),
  output: RoutineOutputSchema,
  workflow: WorkflowBindingSchema.nullable(),
  /** Null follows the setting for all routines. */
  missedPolicy: z.enum(['catchup', 'skip', 'ask']).nullable(),
  enabled: z.boolean(),
}
const chosen = {
  workplace: choices.workplace.default({ kind: 'bot' }),
  notify: choices.notify.default('always'),
  maxDurationMin: choices.maxDurationMin.default(30),
  carryLastResult: choices.carryLastResult.default(true),
  output: choices.output.default(RoutineOutputDefaults),
  workflow: choices.workflow.default(null),
  missedPolicy: choices.missedPolicy.default(null),
  enabled: choices.enabled.default(true),
}
const preauth = z.array(RoutinePreauthInputSchema).max(200)

export const RoutineDraftObjectSchema = z.strictObject({ ...content, triggers: RoutineTriggersInputSchema, preauth: preauth.default([]), ...chosen })

/** What a page sends to make a routine. */
export const RoutineDraftSchema = RoutineDraftObjectSchema.refine(({ workflow, instructions }) => workflow !== null || instructions !== '', {
  path: ['instructions'],
  message: 'Instructions required without workflow',
})

export const RoutinePartialDraftSchema = z.strictObject({ ...content, triggers: RoutineTriggersInputSchema, preauth, ...choices }).partial()

/** A Bot's task that starts without a person. */
export const RoutineSchema = z.strictObject({
  ...content,
  ...chosen,
  id: IdSchema,
  triggers: z.array(RoutineTriggerSchema).max(32),
  /** Revoked ones included. */
  preauth: z.array(RoutinePreauthSchema).max(200),
  /** What was allowed beforehand can't be read, and counts for nothing. */
  authorizationError: z.literal('routine_preauth_reauthorization_required').optional(),
  pausedReason: z.enum(['away_7d', 'bot_archived', 'trigger_error']).nullable(),
  lastScheduledAt: CanonicalTimeSchema.nullable(),
  topicConversationId: IdSchema,
  createdAt: CanonicalTimeSchema,
  updatedAt: CanonicalTimeSchema,
  deletedAt: CanonicalTimeSchema.nullable(),
  version: z.int().positive(),
})
export type Routine = z.infer<typeof RoutineSchema>
