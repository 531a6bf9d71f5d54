import * as z from 'zod'

import { bilingual } from '../common/bilingual.ts'
import { noParams } from '../common/entries.ts'
import { maxLength } from '../common/maxLength.ts'
import { download } from '../common/url.ts'
import { PluginInstallationSchema } from '../plugins/installation.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { ConnectorSchema } from './connector.ts'

const id = z.string().regex(/^[a-z][a-z0-9-]{0,63}$/)

/** An app that can be connected without writing a configuration. */
export const BuiltinAppSchema = z.strictObject({
  id,
  name: bilingual(200),
  description: bilingual(1000),
  /** "local" for an app on this computer. */
  category: z.enum(['local', 'mail', 'notes', 'work', 'development', 'other']),
  /** False when this computer can't use it. */
  supported: z.boolean(),
  /** The ways to connect, the usual one first. */
  modes: z
    .array(
      z.strictObject({
        id,
        /** "bearer" asks for a key, "oauth" signs in through the browser. */
        auth: z.enum(['bearer', 'oauth']),
        /** What this way can do. */
        capability: bilingual(1000),
        /** What to prepare. */
        help: bilingual(2000),
        documentationUrl: download,
      }),
    )
    .min(1)
    .max(10),
})
export type BuiltinApp = z.infer<typeof BuiltinAppSchema>

/** A key on one line, as a header carries it. */
export const connectorToken = z.string().min(1).check(maxLength(16_384)).regex(/^[^\0\r\n]*$/)

export const BuiltinAppConnectSchema = z.strictObject({
  appId: id,
  mode: id,
  /** Start it at once. */
  enable: z.boolean(),
  token: connectorToken.optional(),
  /** The account that the key belongs to, where the key doesn't tell. */
  email: z.email().max(320).optional(),
})
export type BuiltinAppConnect = z.infer<typeof BuiltinAppConnectSchema>

export const ConnectorAppMethods = {
  'apps.list': { params: noParams, result: z.strictObject({ items: z.array(BuiltinAppSchema).max(100) }) },
  'apps.connect': {
    params: BuiltinAppConnectSchema,
    result: z.strictObject({ installation: PluginInstallationSchema, connectors: z.array(ConnectorSchema).max(1) }),
    timeoutMs: 660_000,
  },
} as const satisfies MethodTable
