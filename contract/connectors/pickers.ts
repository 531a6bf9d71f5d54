import * as z from 'zod'

import { noParams } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { AbsolutePathSchema } from '../common/path.ts'
import type { MethodTable } from '../rpc/tables.ts'

/** People keep a dialog open for minutes; this only ends one that hangs. */
const PICK_MS = 650_000

const kind = z.strictObject({ kind: z.enum(['file', 'directory']) })

/** The system's own dialogs, so that no page can name a path by itself. Nothing is picked when the person cancels. */
export const ConnectorImportMethods = {
  'connectors.pickWorkingDirectory': {
    params: noParams,
    result: z.strictObject({ path: AbsolutePathSchema.check(maxLength(4096)) }).nullable(),
    timeoutMs: PICK_MS,
  },
  /** What was picked can be previewed for some minutes. */
  'plugins.pickImport': {
    params: kind,
    result: z.strictObject({ selectionId: IdSchema.nullable(), canceled: z.boolean() }),
    timeoutMs: PICK_MS,
  },
  'plugins.pickSettingPath': { params: kind, result: z.strictObject({ path: AbsolutePathSchema.nullable() }), timeoutMs: PICK_MS },
} as const satisfies MethodTable
