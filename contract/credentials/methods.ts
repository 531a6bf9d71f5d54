import * as z from 'zod'

import { noParams, ok } from '../common/entries.ts'
import { IdSchema } from '../common/id.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { CredentialSaveSchema, CredentialSchema, CredentialStatusSchema } from './credential.ts'

/** Accounts on websites that the person lets Bots use. */
export const CredentialMethods = {
  'credentials.status': { params: noParams, result: CredentialStatusSchema },
  /** By site and name, after the last one of the page before. */
  'credentials.list': {
    params: z.strictObject({ botId: IdSchema.optional(), after: IdSchema.optional(), limit: z.int().min(1).max(200).optional() }),
    result: z.array(CredentialSchema).max(200),
  },
  'credentials.save': { params: CredentialSaveSchema, result: CredentialSchema },
  'credentials.delete': { params: z.strictObject({ id: IdSchema }), result: ok },
} as const satisfies MethodTable

export const CredentialEvents = {
  'credentials.changed': z.strictObject({}),
} as const satisfies EventTable
