import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { PageSchema } from '../common/page.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { SkillSchema } from './skill.ts'

export const SkillMethods = {
  /** The skills of one Bot, or those that a group keeps for it, newest first. */
  'skills.list': {
    params: PageSchema.extend({
      botId: IdSchema,
      groupId: IdSchema.optional(),
      enabled: z.boolean().optional(),
      /** Those that the member's runs in the group would use, wherever they are kept. */
      effective: z.boolean().optional(),
      /** False leaves out the copies of built-in methods. */
      builtin: z.literal(false).optional(),
    }),
    result: z.array(SkillSchema).max(200),
  },
} as const satisfies MethodTable

export const SkillEvents = {
  'skills.changed': z.strictObject({
    groupId: IdSchema.optional(),
    botId: IdSchema,
    reason: z.string().min(1),
    skillId: IdSchema.optional(),
    proposalId: IdSchema.optional(),
    messageId: IdSchema.optional(),
  }),
} as const satisfies EventTable
