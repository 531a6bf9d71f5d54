import * as z from 'zod'

import type { EventTable } from '../rpc/tables.ts'
import { SettingsSchema } from '../settings/settings.ts'
import { BrainStatusSchema } from '../wire/status.ts'
import { UiNavigationSchema } from './navigation.ts'
import { NetworkProxyConfigSchema } from './network.ts'

export const AppEvents = {
  /** Every attached page shows the place. */
  'ui.navigate': UiNavigationSchema,
  'settings.changed': SettingsSchema,
  'network.changed': NetworkProxyConfigSchema,
  /** Numbered by whoever watches the brain, never by the brain itself. */
  'brain.status': z.strictObject({ state: BrainStatusSchema }),
} as const satisfies EventTable
