import * as z from 'zod'

import { noParams } from '../common/entries.ts'
import { ProviderImportDecisionSchema, ProviderImportResultSchema } from '../providers/importDecision.ts'
import type { MethodTable } from '../rpc/tables.ts'
import { BackgroundStateSchema } from '../routines/power.ts'
import { IndependentBackgroundStateSchema } from '../wire/ownerState.ts'
import { BackgroundPreferencesPatchSchema } from '../wire/preferences.ts'

const requested = z.strictObject({ status: z.literal('requested') })

/** The whole application ends, its owner with it, and starts again. */
export const DesktopRestartRequestSchema = z.strictObject({ action: z.literal('restart') })
export const DesktopRestartResultSchema = requested

/** The brain, as the page asks for it. */
export const DesktopBackgroundMethods = {
  'background.state': { params: noParams, result: BackgroundStateSchema },
  'background.restart': { params: noParams, result: requested },
} as const satisfies MethodTable

/** The owner that runs apart from the window. */
export const IndependentBackgroundMethods = {
  'background.serviceState': { params: noParams, result: IndependentBackgroundStateSchema },
  'background.preferences': { params: BackgroundPreferencesPatchSchema, result: IndependentBackgroundStateSchema },
  'background.stopService': { params: noParams, result: requested },
} as const satisfies MethodTable

/** What a person makes of a provider that another application offers. */
export const ProviderImportMethods = {
  'desktop.providerImport.resolve': { params: ProviderImportDecisionSchema, result: ProviderImportResultSchema },
} as const satisfies MethodTable
