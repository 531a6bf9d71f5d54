import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { GroupPageSchema, GroupSchema } from './group.ts'
import { GroupTaskPageSchema, GroupTaskSchema } from './task.ts'

export const GroupMethods = {
  /** The group with the latest activity first. */
  'groups.list': { params: GroupPageSchema, result: z.array(GroupSchema).max(200) },
  /** The tasks of the current topic's threads, the newest first. */
  'groups.tasks': { params: GroupTaskPageSchema.extend({ groupId: IdSchema }), result: z.array(GroupTaskSchema).max(200) },
} as const satisfies MethodTable
