import type { MethodTable } from '../rpc/tables.ts'
import { ProviderImportIntentSchema, ProviderImportPreviewSchema } from './import.ts'
import { ProviderImportDecisionSchema, ProviderImportResultSchema } from './importDecision.ts'

/** For the owner alone: nobody else may claim that the person was asked. */
export const ProviderImportStagingMethods = {
  /** Keeps an offer, with its key, until it is decided on. */
  'providerImport.stage': { params: ProviderImportIntentSchema, result: ProviderImportPreviewSchema },
  'providerImport.resolve': { params: ProviderImportDecisionSchema, result: ProviderImportResultSchema },
} as const satisfies MethodTable
