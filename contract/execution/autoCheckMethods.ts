import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { MAX_PATH_LENGTH } from '../common/path.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { AutoCheckCommandSchema, AutoCheckCommandsSchema, AutoCheckRoundsSchema, AutoCheckSettingsSchema, MAX_CHECK_COMMANDS } from './autoCheck.ts'

const bot = z.strictObject({ botId: IdSchema })
const topic = bot.extend({ conversationId: IdSchema })

/** Null: the Bot proposes some the next time. None: the folder isn't checked. */
const folderCommands = z.array(AutoCheckCommandSchema).max(MAX_CHECK_COMMANDS).nullable()

/** What checks the main folder of a topic. The commands are the folder's, whoever works in it. */
export const FolderChecksSchema = topic.extend({
  /** Null when it can't be found now. */
  folder: z
    .strictObject({
      name: z.string().check(maxLength(400)),
      path: z.string().check(maxLength(MAX_PATH_LENGTH)),
      /** The Bot's own folder. */
      home: z.boolean(),
    })
    .nullable(),
  commands: folderCommands,
})
export type FolderChecks = z.infer<typeof FolderChecksSchema>

export const AutoCheckMethods = {
  'autoCheck.get': { params: bot, result: AutoCheckSettingsSchema },
  'autoCheck.set': {
    params: bot
      .extend({ enabled: z.boolean().optional(), rounds: AutoCheckRoundsSchema.optional() })
      .refine(({ enabled, rounds }) => enabled !== undefined || rounds !== undefined, 'Nothing to change'),
    result: AutoCheckSettingsSchema,
  },
  'autoCheck.folder.get': { params: topic, result: FolderChecksSchema },
  'autoCheck.folder.set': { params: topic.extend({ commands: folderCommands }), result: FolderChecksSchema },
  /** For a client that checks by itself; forgotten when the brain stops. */
  'autoCheck.conversation.set': {
    params: z.strictObject({ conversationId: IdSchema, enabled: z.boolean() }),
    result: z.strictObject({ conversationId: IdSchema, enabled: z.boolean() }),
  },
  'autoCheck.proposal.resolve': {
    params: z.strictObject({
      noticeId: IdSchema,
      accept: z.boolean(),
      /** As the person changed them. */
      commands: AutoCheckCommandsSchema.optional(),
    }),
    result: ok,
  },
} as const satisfies MethodTable

export const AutoCheckEvents = {
  /** A Bot's settings, or the commands of some folder. */
  'autoCheck.changed': z.strictObject({ botId: IdSchema.optional(), reason: z.enum(['settings', 'folder']) }),
} as const satisfies EventTable
