/*
 * Defines the form's draft and converts between it and the provider record. beginDraft and
 * modelRow turn saved or preset data into editable text; connectionOf and providerOf check that
 * text and turn it back. The first problem found is thrown as a SetupError with a text key, so a
 * returned record has passed the checks here. Secrets go one way: a draft starts without them, and
 * leaving them empty omits them from the result.
 */
import type { Api, CustomModel, CustomProvider, CustomProviderInfo } from '#contract/providers/customProvider.ts'
import { SafeSecretSchema } from '#contract/providers/values.ts'

import { SetupError } from '../../common/useTask.ts'
import { presets } from '../presets.ts'

/** A model as the form holds it. What is left empty is taken from what is known of the model. */
export interface DraftModel {
  /**
   * Random identity for list keys and edits; it isn't saved.
   */
  readonly row: string
  readonly id: string
  /**
   * Limits stay text while they are edited, so that half-typed input survives; limitOf checks them
   * on saving.
   */
  readonly contextWindow: string
  readonly maxTokens: string
  /**
   * Undefined means that the person made no choice, which differs from false.
   */
  readonly images: boolean | undefined
  readonly reasoning: boolean | undefined
  /** As it is saved, for what the form doesn't show. */
  readonly saved: CustomModel | undefined
}

export interface DraftHeader {
  readonly row: string
  readonly name: string
  readonly value: string
}

export interface Draft {
  readonly name: string
  readonly baseUrl: string
  readonly api: Api
  readonly apiKey: string
  readonly headers: readonly DraftHeader[]
  /**
   * Matters when there are no header rows: it then sends an empty set instead of leaving headers
   * out.
   */
  readonly clearHeaders: boolean
  readonly models: readonly DraftModel[]
}

/**
 * Missing limits become empty text, and a missing input leaves images undefined rather than false.
 * Without isSaved, as for typed or fetched models, the row keeps no link to a saved model.
 */
export const modelRow = (saved: CustomModel, isSaved = false): DraftModel => ({
  row: crypto.randomUUID(),
  id: saved.id,
  contextWindow: saved.contextWindow?.toString() ?? '',
  maxTokens: saved.maxTokens?.toString() ?? '',
  images: saved.input?.includes('image'),
  reasoning: saved.reasoning,
  saved: isSaved ? saved : undefined,
})

/**
 * Saved values come first, then the preset with the first of its addresses, then empty text.
 */
export function beginDraft(id: string, saved: CustomProviderInfo | undefined): Draft {
  const preset = presets[id]
  return {
    name: saved?.name ?? preset?.name ?? '',
    baseUrl: saved?.baseUrl ?? Object.values(preset?.addresses ?? {})[0] ?? '',
    api: saved?.api ?? 'openai-completions',
    apiKey: '',
    headers: [],
    clearHeaders: false,
    models: saved?.models.map((model) => modelRow(model, true)) ?? [],
  }
}

type Connection = Pick<CustomProvider, 'baseUrl' | 'api' | 'apiKey' | 'headers'>

/** How the form says that the service is reached; fails with what the person has to correct. */
export function connectionOf({ baseUrl, api, apiKey, headers, clearHeaders }: Draft): Connection {
  const key = apiKey.trim()
  if (key && !SafeSecretSchema.safeParse(key).success) throw new SetupError('models.keyInvalid')
  // An empty key is omitted, not sent as empty text. Headers are omitted if untouched, but
  // clearHeaders without rows gives {}, which is a replacement by nothing.
  return {
    baseUrl: addressOf(baseUrl),
    api,
    ...(key && { apiKey: key }),
    ...((headers.length > 0 || clearHeaders) && { headers: headersOf(headers) }),
  }
}

/** The form's content as it is saved; fails with what the person has to correct. */
export function providerOf(id: string, draft: Draft, saved: CustomProviderInfo | undefined): CustomProvider {
  const connection = connectionOf(draft)
  const name = draft.name.trim()
  if (!name) throw new SetupError('models.custom.needsName')
  const models = draft.models.map(modelOf)
  // The form has no fields for these, so they are carried over from the saved record; without that
  // a save would drop them.
  const { compat, videoApi, videoModels, imageApi, imageModels } = saved ?? {}
  // Ids must be unique across chat, image and video models together. A service with image models
  // alone passes the check for at least one model.
  const ids = [...models, ...(imageModels ?? []), ...(videoModels ?? [])].map((model) => model.id)
  if (ids.length === 0) throw new SetupError('models.custom.needsModel')
  if (new Set(ids).size < ids.length) throw new SetupError('models.custom.duplicateModel')
  return {
    ...connection,
    id,
    name,
    models,
    ...(compat && { compat }),
    ...(videoApi && { videoApi }),
    ...(videoModels && { videoModels }),
    ...(imageApi && { imageApi }),
    ...(imageModels && { imageModels }),
  }
}

/** Whether a saved key may still go to the address in the form. */
export function isSameServer(saved: CustomProviderInfo, baseUrl: string): boolean {
  return URL.parse(baseUrl.trim())?.origin === new URL(saved.baseUrl).origin
}

function addressOf(text: string): string {
  const url = URL.parse(text.trim())
  if (!url || !/^https?:$/.test(url.protocol)) throw new SetupError('errors.address_invalid')
  if (url.username || url.password) throw new SetupError('errors.address_with_password')
  // Matches parts of parameter names, so api_key and authToken are both refused. The address is
  // shown openly in the form, unlike the key.
  if ([...url.searchParams.keys()].some((name) => /key|token|secret|password|auth/i.test(name))) throw new SetupError('models.custom.secretInAddress')
  return url.href.replace(/\/$/, '')
}

function headersOf(rows: readonly DraftHeader[]): Record<string, string> {
  const names = rows.map(({ name }) => name.trim())
  // The pattern demands at least one character, so a row without a name fails here. Names are
  // compared in lower case, as HTTP ignores case in them: X-Team and x-team are duplicates.
  const isValid = names.every((name) => /^[\w!#$%&'*+.^`|~-]+$/.test(name)) && new Set(names.map((name) => name.toLowerCase())).size === names.length
  if (!isValid || rows.some(({ value }) => value.startsWith('!'))) throw new SetupError('models.custom.headerInvalid')
  return Object.fromEntries(rows.map(({ value }, index) => [names[index], value]))
}

function modelOf({ id, contextWindow, maxTokens, images, reasoning, saved }: DraftModel): CustomModel {
  const limits = { ...limitOf('contextWindow', contextWindow), ...limitOf('maxTokens', maxTokens) }
  // The mark that the limits came from the provider survives only if both are unchanged. With
  // 64000 saved, entering 32000 drops it, and the limits count as the person's own.
  const areLearned = saved?.limitsSource && limits.contextWindow === saved.contextWindow && limits.maxTokens === saved.maxTokens
  return {
    id: id.trim(),
    ...(saved?.name && saved.id === id && { name: saved.name }),
    ...limits,
    ...(areLearned && { limitsSource: 'provider' }),
    ...(images !== undefined && { input: images ? ['text', 'image'] : ['text'] }),
    ...(reasoning !== undefined && { reasoning }),
  }
}

/**
 * Empty text means no limit of one's own and gives no property. "16000" gives 16000, while "0",
 * "1.5" and "200,000" are refused.
 */
function limitOf(name: 'contextWindow' | 'maxTokens', text: string): Partial<Record<typeof name, number>> {
  if (!text.trim()) return {}
  const tokens = Number(text)
  if (!Number.isSafeInteger(tokens) || tokens < 1) throw new SetupError('models.custom.limitInvalid')
  return { [name]: tokens }
}
