import * as z from 'zod'

import { AbsolutePathSchema } from '../../common/path.ts'
import type { MethodTable } from '../../rpc/tables.ts'
import { fileDialogFilters } from '../fileDialog.ts'

const picked = AbsolutePathSchema.nullable()

/** Null when the person picks nothing. */
export const methods = {
  'host.pickFolder': {
    params: z.strictObject({ create: z.boolean().optional(), defaultPath: AbsolutePathSchema.optional() }).optional(),
    result: picked,
  },
  'host.pickFile': {
    params: z
      .strictObject({ defaultPath: AbsolutePathSchema.optional(), filters: fileDialogFilters.optional() })
      .optional(),
    result: picked,
  },
} as const satisfies MethodTable
