import * as z from 'zod'

import { ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { GroupPageSchema, GroupPatchSchema, GroupSchema, MAX_AUTO_ROUNDS, NewGroupSchema } from './group.ts'

const group = z.strictObject({ groupId: IdSchema })
const member = group.extend({ botId: IdSchema })

export const GroupMethods = {
  'groups.create': { params: NewGroupSchema, result: GroupSchema },
  'groups.update': { params: GroupPatchSchema.extend({ groupId: IdSchema }), result: GroupSchema },
  'groups.addMember': { params: member, result: GroupSchema },
  'groups.removeMember': { params: member, result: GroupSchema },
  /** The group with the latest activity first. */
  'groups.list': { params: GroupPageSchema, result: z.array(GroupSchema).max(200) },
  'groups.get': { params: group, result: GroupSchema },
  /** The group is paused then, also once it is restored. */
  'groups.archive': { params: group, result: GroupSchema },
  'groups.restore': { params: group, result: GroupSchema },
  /** Deletes all its topics, tasks and plans, too. */
  'groups.delete': { params: group.extend({ confirmed: z.literal(true) }), result: ok },
} as const satisfies MethodTable

export const GroupEvents = {
  /** Its folders, topics and plans belong to a group. */
  'groups.changed': z.strictObject({ groupId: IdSchema, reason: z.enum(['created', 'updated', 'members', 'deleted']) }),
  'group.paused': z.strictObject({
    groupId: IdSchema,
    /** "limit": its Bots took turns as often as they may without the person. */
    reason: z.enum(['limit', 'user']),
    rounds: z.int().nonnegative(),
    limit: z.int().min(1).max(MAX_AUTO_ROUNDS),
  }),
} as const satisfies EventTable
