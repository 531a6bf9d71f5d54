import * as z from 'zod'

import { countSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { SignInStateSchema } from './signIn.ts'

const unavailableReason = z.literal('openai_approval_required').optional()

export const ChatGPTSignInSchema = z.strictObject({
  available: z.boolean(),
  unavailableReason,
  state: SignInStateSchema,
  /** The e-mail address of the account, from its verified identity token. */
  account: z.string().check(maxLength(320)).optional(),
  usageLimited: z.boolean().optional(),
})

export const ProviderAuthSchema = z.enum(['apiKey', 'oauth', 'cloud', 'custom'])
export type ProviderAuth = z.infer<typeof ProviderAuthSchema>

/** One entry of the provider list, identified by `id` and `auth` together. */
export const ProviderSchema = z.strictObject({
  baseUrl: z.string().check(maxLength(2048)).optional(),
  chatgpt: ChatGPTSignInSchema.optional(),
  /** The provider's former subscription sign-in was retired: Bots that used it need a key. */
  subscriptionRemoved: z.boolean().optional(),
  unavailableReason,
  /** The credential in use where a provider has more than one. */
  selectedAuth: ProviderAuthSchema.optional(),
  authState: SignInStateSchema.optional(),
  id: nameSchema,
  name: nameSchema,
  group: z.enum(['common', 'cn', 'gateway', 'cloud', 'fast', 'subscription', 'local', 'other']),
  auth: ProviderAuthSchema,
  modelCount: countSchema,
  configured: z.boolean(),
  keyHint: z.string().check(maxLength(4)).optional(),
  envVarName: nameSchema.optional(),
  envDetected: z.boolean(),
  available: z.boolean(),
})
export type Provider = z.infer<typeof ProviderSchema>
