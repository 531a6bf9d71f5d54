import * as z from 'zod'

import { DigestSchema } from '../common/digest.ts'
import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { ConnectorSchema, revision } from './connector.ts'
import { CONFIRMED_MS, connectorChange } from './methods.ts'

const MAX_FILE_CHANGES = 300

const text = z.string().check(maxLength(4096))
const texts = (most: number) => z.array(text).max(most)
const names = z.array(z.string().check(maxLength(64))).max(64)
const paths = z.array(text).max(MAX_FILE_CHANGES)

/** The files that a new package adds or lacks, by their paths in it. */
export const ConnectorImportFileChangesSchema = z.strictObject({
  added: paths,
  removed: paths,
  /** There are more than are listed. */
  truncated: z.boolean(),
})
export type ConnectorImportFileChanges = z.infer<typeof ConnectorImportFileChangesSchema>

/** What an update from the package's source would change. */
export const ConnectorSourceDetailsSchema = z.strictObject({
  servers: z
    .array(
      z.strictObject({
        id: text,
        command: z.strictObject({ before: text, after: text }).optional(),
        arguments: z.strictObject({ before: texts(64), after: texts(64) }).optional(),
        envNames: z.strictObject({ added: names, removed: names }),
        websites: z.strictObject({ before: texts(129), after: texts(129) }),
      }),
    )
    .max(100),
  files: ConnectorImportFileChangesSchema.optional(),
})
export type ConnectorSourceDetails = z.infer<typeof ConnectorSourceDetailsSchema>

export const ConnectorSourceMethods = {
  /** First tells what would change, and changes it once that was confirmed and is still the same. */
  'connectors.updateFromSource': {
    params: connectorChange.extend({ confirmed: z.boolean(), expectedDigest: DigestSchema.optional() }),
    result: z.strictObject({
      state: z.enum(['preview', 'updated', 'source_not_found']),
      installationId: IdSchema,
      /** What the next call has to name. */
      expectedRevision: revision,
      changes: z.strictObject({ commands: countSchema, arguments: countSchema, envNames: countSchema, websites: countSchema, files: countSchema }),
      connector: ConnectorSchema.optional(),
      details: ConnectorSourceDetailsSchema.optional(),
      sourceDigest: DigestSchema.optional(),
    }),
    timeoutMs: CONFIRMED_MS,
  },
} as const satisfies MethodTable
