import * as z from 'zod'

import { noParams } from '../../common/entries.ts'
import { IdSchema } from '../../common/id.ts'
import { AbsolutePathSchema } from '../../common/path.ts'
import type { MethodTable } from '../../rpc/tables.ts'
import { SkillDropPathsSchema } from '../skillDrop.ts'

export const methods = {
  'host.skills.pickFile': { params: noParams, result: AbsolutePathSchema.nullable() },
  /** Each drop can be taken once. */
  'host.skills.takeDrop': { params: z.strictObject({ dropId: IdSchema }), result: SkillDropPathsSchema.nullable() },
} as const satisfies MethodTable
