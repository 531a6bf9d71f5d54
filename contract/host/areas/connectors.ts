import * as z from 'zod'

import { DigestSchema } from '../../common/digest.ts'
import { IdSchema } from '../../common/id.ts'
import { maxLength } from '../../common/maxLength.ts'
import { AbsolutePathSchema } from '../../common/path.ts'
import { ConnectorImportFileChangesSchema } from '../../connectors/sourceChanges.ts'
import type { MethodTable } from '../../rpc/tables.ts'

const selection = z.strictObject({ selectionId: IdSchema })
const reading = selection.extend({ installationId: IdSchema })

export const methods = {
  /** Lets the person agree in a dialog of the system that a server's command may do all that they may. */
  'host.connectors.confirm': {
    params: z.strictObject({
      command: z.string().min(1).check(maxLength(4096)),
      args: z.array(z.string().check(maxLength(4096))).max(64),
      /** "unisolated" is for a system that has no sandbox. */
      mode: z.enum(['outside_sandbox', 'unisolated']),
      networkDomains: z.array(z.string().check(maxLength(260))).max(129),
    }),
    result: z.strictObject({ approved: z.boolean() }),
  },
  /** What the person picks, or what was found, is a selection for some minutes. */
  'host.connectors.pick': {
    params: z.strictObject({ kind: z.enum(['file', 'directory']) }),
    result: z.strictObject({ selectionId: IdSchema.nullable(), canceled: z.boolean() }),
  },
  'host.connectors.adopt': { params: z.strictObject({ path: AbsolutePathSchema, temporary: z.boolean() }), result: selection },
  /** What an import would bring, with paths as the installation will have them. */
  'host.connectors.read': {
    params: reading,
    result: z.strictObject({
      text: z.string(),
      sourceDigest: DigestSchema,
      sourceKind: z.enum(['plugin', 'json']),
      /** Where it can be read again. */
      sourcePath: AbsolutePathSchema.optional(),
      fileChanges: ConnectorImportFileChangesSchema.optional(),
    }),
  },
  /** Installs what was read, if it still is the same. */
  'host.connectors.materialize': { params: reading.extend({ expectedDigest: DigestSchema, replace: z.boolean() }), result: z.null() },
  'host.connectors.release': { params: selection, result: z.null() },
} as const satisfies MethodTable
