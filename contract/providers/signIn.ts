import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { providerLabel } from './values.ts'

export const SignInStateSchema = z.enum(['disconnected', 'connecting', 'connected', 'reauthRequired', 'error'])
export type SignInState = z.infer<typeof SignInStateSchema>

export const ProviderAuthStateSchema = z.strictObject({
  providerId: providerLabel,
  state: SignInStateSchema,
  error: z
    .enum(['cancelled', 'timeout', 'auth_failed', 'network', 'internal', 'account_mismatch', 'verification_failed'])
    .optional(),
})
export type ProviderAuthState = z.infer<typeof ProviderAuthStateSchema>

/** What a running sign-in asks of the person; an answer names its `promptId`. */
export const LoginStepSchema = z.strictObject({
  providerId: z.string().min(1).check(maxLength(200)),
  promptId: IdSchema,
  kind: z.enum(['select', 'text', 'manual_code', 'device_code', 'browser']),
  options: z.array(z.enum(['browser', 'copy_code', 'device_code'])).max(3).optional(),
  /** Only ever the code meant to be read by the person. */
  userCode: z.string().regex(/^[A-Za-z0-9 -]{1,32}$/).optional(),
})
export type LoginStep = z.infer<typeof LoginStepSchema>
