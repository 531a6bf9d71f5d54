import * as z from 'zod'

import { UiNavigationSchema } from '../app/navigation.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { ProviderImportIntentSchema } from '../providers/import.ts'
import { ProviderImportDecisionSchema } from '../providers/importDecision.ts'
import { AcpClientSchema } from './acp.ts'
import { BackgroundPreferencesPatchSchema } from './preferences.ts'

/** What a client asks of the owner itself; everything else is for the brain. */
export const BackgroundControlSchema = z.discriminatedUnion('type', [
  /** Makes the connection a window's. `island`: this client can show the live island. */
  z.strictObject({ type: z.literal('attach'), island: z.literal(true).optional() }),
  /** With `stop` the owner ends once this client has gone, whatever its exit behaviour. */
  z.strictObject({ type: z.literal('detach'), stop: z.boolean().optional() }),
  z.strictObject({
    type: z.enum([
      'state',
      'brain-state',
      'restart-brain',
      'stop-service',
      'diagnostics',
      'ui-ready',
      'blur',
      'provider-import-dismiss',
      'acp-detach',
    ]),
  }),
  z.strictObject({ type: z.literal('focus'), at: datetime }),
  z.strictObject({ type: z.literal('navigate'), target: UiNavigationSchema }),
  z.strictObject({ type: z.literal('island-open'), key: z.string().min(1).check(maxLength(200)) }),
  z.strictObject({ type: z.literal('provider-import'), intent: ProviderImportIntentSchema }),
  z.strictObject({ type: z.literal('provider-import-decide'), decision: ProviderImportDecisionSchema }),
  z.strictObject({ type: z.literal('preferences'), patch: BackgroundPreferencesPatchSchema }),
  z.strictObject({ type: z.literal('acp-attach'), client: AcpClientSchema }),
])
export type BackgroundControl = z.infer<typeof BackgroundControlSchema>
