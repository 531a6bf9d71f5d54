import * as z from 'zod'

import { noParams, ok } from '../common/entries.ts'
import { countSchema, nameSchema } from '../common/id.ts'
import { datetime } from '../common/time.ts'
import { WebUrlSchema } from '../common/url.ts'
import type { EventTable, MethodTable } from '../rpc/tables.ts'
import { AgentErrorCodeSchema } from '../runs/errorCode.ts'
import { CloudConfigSchema, CloudCredentialsSchema } from './cloud.ts'
import {
  CustomConnectionSchema,
  CustomModelSchema,
  CustomProviderInfoSchema,
  CustomProviderSchema,
  ResolvedCustomModelSchema,
} from './customProvider.ts'
import { ModelHealthReasonSchema, ModelInfoSchema } from './model.ts'
import { AddedModelIdSchema } from './modelReference.ts'
import { ProviderSchema } from './provider.ts'
import { providerLabel, SafeSecretSchema } from './values.ts'

const byProvider = z.strictObject({ providerId: nameSchema })
const addedModel = byProvider.extend({ modelId: AddedModelIdSchema })
const modelIds = z.array(z.strictObject({ id: nameSchema }))

export const ModelProviderMethods = {
  /** One answer a model, in the order asked: null when it can answer. */
  'models.health': {
    params: z.strictObject({ models: z.array(z.strictObject({ provider: providerLabel, id: providerLabel })).max(2) }),
    result: z.array(ModelHealthReasonSchema.nullable()).max(2),
  },
  'models.list': {
    /** `availableOnly` leaves out the models of providers that cannot serve now. */
    params: z.strictObject({ availableOnly: z.boolean().optional() }),
    result: z.array(ModelInfoSchema),
  },

  /** Reads the provider's list again before its time. */
  'models.refresh': {
    params: z.strictObject({ providerId: z.literal('openrouter') }),
    result: z.strictObject({ providerId: z.literal('openrouter'), count: z.int().min(1).max(10_000), updatedAt: datetime }),
  },

  'providers.list': { params: noParams, result: z.array(ProviderSchema) },
  'providers.setApiKey': { params: byProvider.extend({ apiKey: SafeSecretSchema }), result: ok },
  /** Takes the key from the environment that the program was started in. */
  'providers.importFromEnv': { params: byProvider, result: ok },
  /** A cloud's account without its secrets; null where there is none. */
  'providers.getConfig': { params: z.strictObject({ providerId: providerLabel }), result: CloudConfigSchema.nullable() },
  'providers.setCredentials': { params: CloudCredentialsSchema, result: ok },
  /** For models that the catalogue of a built-in provider lacks. */
  'providers.addModel': { params: addedModel, result: ok },
  'providers.removeModel': { params: addedModel, result: ok },
  /** Removes the credential of one kind, or without `auth` a custom provider as a whole. */
  'providers.remove': { params: byProvider.extend({ auth: z.enum(['apiKey', 'cloud']).optional() }), result: ok },
  /** A failed test is a result, not a failed call. */
  'providers.test': {
    params: byProvider.extend({
      modelId: nameSchema.optional(),
      /** In place of the saved key, so that one that doesn't work replaces none that does. */
      candidate: z.union([z.strictObject({ apiKey: SafeSecretSchema }), z.literal('environment')]).optional(),
    }),
    result: z.strictObject({
      ok: z.boolean(),
      verification: z.enum(['credentials', 'generation']).optional(),
      /** The key belongs to another plan of the same vendor. */
      keyPlanMismatch: z.boolean().optional(),
      modelCount: countSchema.optional(),
      error: AgentErrorCodeSchema.optional(),
    }),
    timeoutMs: 80_000,
  },

  /** Asks an endpoint for its models and saves nothing. */
  'customProviders.fetchModels': { params: CustomConnectionSchema, result: z.strictObject({ models: modelIds }) },
  'customProviders.fetchSavedModels': { params: byProvider, result: z.strictObject({ models: modelIds }) },
  'customProviders.get': { params: byProvider, result: CustomProviderInfoSchema },
  'customProviders.upsert': { params: CustomProviderSchema, result: z.strictObject({ id: nameSchema }) },
  /** Completes each model with what is known of its id. */
  'customProviders.resolveModels': {
    params: z.strictObject({ models: z.array(CustomModelSchema).max(10_000) }),
    result: z.strictObject({ models: z.array(ResolvedCustomModelSchema) }),
  },

  'local.detectOllama': {
    params: noParams,
    result: z.strictObject({ running: z.boolean(), baseUrl: WebUrlSchema, models: modelIds }),
  },
} as const satisfies MethodTable

export const ModelProviderEvents = {
  /** What the methods above answer has changed. */
  'providers.changed': z.strictObject({}),
} as const satisfies EventTable
