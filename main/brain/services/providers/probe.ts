import type { CustomConnection } from '#contract/providers/customProvider.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { AgentErrorCode } from '#contract/runs/errorCode.ts'
import type { ModelEndpoint } from '#platform/models/adapter.ts'
import { listOfferedModels } from '#platform/models/discover.ts'
import { ModelFailure } from '#platform/models/failure.ts'
import { userText } from '#platform/models/message.ts'
import { streamModel } from '#platform/models/stream.ts'

const LIST_TIMEOUT_MS = 20_000
const ATTEMPT_TIMEOUT_MS = 25_000
const MAX_ATTEMPTS = 3

/** Which models an endpoint offers, or why it doesn't say. */
export async function fetchModels(endpoint: ModelEndpoint | CustomConnection, signal: AbortSignal): Promise<{ models: { id: string }[] }> {
  try {
    const models = await listOfferedModels(endpoint, AbortSignal.any([signal, AbortSignal.timeout(LIST_TIMEOUT_MS)]))
    return { models: models.map(({ id }) => ({ id })) }
  } catch (error) {
    signal.throwIfAborted()
    throw new RpcError(RpcErrorCodes.internal, reasonOf(error))
  }
}

export type TestResult =
  | { ok: true; verification: 'credentials' | 'generation'; modelCount: number }
  | { ok: false; error: AgentErrorCode; modelCount: number }

/** Lets one of the models write a word; without models it only tries the credentials. */
export async function testEndpoint(endpoint: ModelEndpoint, models: readonly string[], signal: AbortSignal): Promise<TestResult> {
  const modelCount = models.length
  if (modelCount === 0) {
    try {
      const offered = await listOfferedModels(endpoint, AbortSignal.any([signal, AbortSignal.timeout(ATTEMPT_TIMEOUT_MS)]))
      return { ok: true, verification: 'credentials', modelCount: offered.length }
    } catch (error) {
      signal.throwIfAborted()
      return { ok: false, error: reasonOf(error), modelCount }
    }
  }
  let error: AgentErrorCode = 'no_model'
  for (const model of models.slice(0, MAX_ATTEMPTS)) {
    try {
      await writeOneWord(endpoint, model, AbortSignal.any([signal, AbortSignal.timeout(ATTEMPT_TIMEOUT_MS)]))
      return { ok: true, verification: 'generation', modelCount }
    } catch (failure) {
      signal.throwIfAborted()
      error = reasonOf(failure)
      // Only for a model that is gone may another one do better.
      if (!(failure instanceof ModelFailure) || failure.status !== 404) break
    }
  }
  return { ok: false, error, modelCount }
}

/** Some models behind a cloud know the limit by another name and refuse this one. */
async function writeOneWord(provider: ModelEndpoint, model: string, signal: AbortSignal): Promise<void> {
  const reply = streamModel({ provider, model, signal, messages: [userText('Reply with the word OK.')], ...(!provider.pathOf && { maxTokens: 64 }) })
  await reply.next()
  // The first piece proves enough.
  await reply.return()
}

const reasonOf = (error: unknown): AgentErrorCode => (error instanceof ModelFailure ? error.reason : 'network')
