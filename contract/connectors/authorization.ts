import * as z from 'zod'

import { noParams, ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { DiscoverySourceIdSchema } from '../discovery/source.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { SecretNameSchema } from '../secrets/secret.ts'
import { connectorToken } from './apps.ts'
import { revision } from './connector.ts'
import { connectorChange } from './methods.ts'

/** One key that a connection uses. Its value never leaves the brain. */
export const ConnectionTokenSchema = z.strictObject({
  connectorId: IdSchema,
  connectorName: z.string().check(maxLength(200)),
  connectorRevision: revision,
  installationId: IdSchema,
  originTool: DiscoverySourceIdSchema.optional(),
  /** As its configuration calls it, or "TOKEN" for one that was typed when connecting. */
  name: SecretNameSchema,
  hasValue: z.boolean(),
})
export type ConnectionToken = z.infer<typeof ConnectionTokenSchema>

const authorization = z.strictObject({ authorizationId: IdSchema })

export const ConnectorAuthorizationMethods = {
  /** Replaces the connection's key, or signs in through the browser when none is given. */
  'connectors.authorize': {
    params: connectorChange.extend({
      token: connectorToken.optional(),
      /** Which of several keys. */
      tokenName: SecretNameSchema.optional(),
      /** Ask for consent again, whatever is stored. */
      fresh: z.boolean().optional(),
    }),
    result: authorization.extend({ expiresAt: datetime }),
  },
  'connectors.cancelAuthorization': { params: authorization, result: ok },
  /** Answers when the sign-in ends. */
  'connectors.waitAuthorization': {
    params: authorization,
    result: z.strictObject({ status: z.enum(['succeeded', 'failed', 'cancelled']) }),
    timeoutMs: 330_000,
  },
  'connections.tokens': { params: noParams, result: z.strictObject({ items: z.array(ConnectionTokenSchema).max(200) }) },
} as const satisfies MethodTable
