import * as z from 'zod'

import { maxLength } from '../../common/maxLength.ts'
import { MAX_PATH_LENGTH } from '../../common/path.ts'
import { WebUrlSchema } from '../../common/url.ts'
import type { MethodTable } from '../../rpc/tables.ts'

const pathText = z.string().min(1).check(maxLength(MAX_PATH_LENGTH))
/** The path counts only inside one of the roots, links followed. */
const guardedPath = z.strictObject({ path: pathText, allowedRoots: z.array(pathText).min(1).max(202) })

export const methods = {
  'host.openPath': { params: guardedPath, result: z.null() },
  'host.revealPath': { params: guardedPath, result: z.null() },
  'host.openExternal': { params: z.strictObject({ url: WebUrlSchema }), result: z.null() },
} as const satisfies MethodTable
