/*
 * Takes an offer through three states, queued, staging and shown, each tied to the client it came
 * from. offer queues it and opens a window, present has the brain stage it and navigates to the
 * preview, and resolve sends the person's decision back. A new offer, dismiss or dispose can end
 * it in any state, and a preview the brain has already staged is then declined there with null
 * botIds.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { ProviderImportIntent, ProviderImportPreview } from '#contract/providers/import.ts'
import type { ProviderImportDecision } from '#contract/providers/importDecision.ts'

import type { BrainHost } from '../host/brainHost.types.ts'
import type { Logger } from '../log/logger.ts'

export interface ProviderImportReviewOptions {
  /** Brings a window forward, or starts one. */
  readonly open: () => void
  readonly logger: Pick<Logger, 'warn'>
}

type Brain = Pick<BrainHost, 'requirePeer' | 'navigate'>

const REVIEW_MS = 120_000
const STAGE_MS = 8_000
const RESOLVE_MS = 22_000

/** Shows another application's offer of a model provider to the person, in one window, and only the latest. */
export class ProviderImportReview {
  readonly #options: ProviderImportReviewOptions
  #queued: { readonly intent: ProviderImportIntent; readonly client: string; readonly expiry: NodeJS.Timeout } | undefined
  /** Whoever replaces it makes the staging under way pointless. */
  #staging: { readonly client: string } | undefined
  #shown: { readonly client: string; readonly id: string; readonly brain: Brain } | undefined

  constructor(options: ProviderImportReviewOptions) {
    this.#options = options
  }

  offer(intent: ProviderImportIntent, client: string): void {
    this.dispose()
    // The time limit covers the wait for present alone, and unref keeps the timer from holding the
    // process open.
    this.#queued = { intent, client, expiry: setTimeout(() => this.#unqueue(), REVIEW_MS).unref() }
    this.#options.open()
  }

  /** The client's page can show something now. */
  async present(client: string, brain: Brain): Promise<void> {
    const intent = this.#queued?.client === client ? this.#queued.intent : undefined
    if (!intent) return
    // Leaves the queue before the first await, so a second present meanwhile finds nothing to
    // stage.
    this.#unqueue()
    // Compared by identity after the await, because the same client may have begun a newer staging
    // by then.
    const staging = { client }
    this.#staging = staging
    const preview = await this.#stage(intent, brain)
    const review = preview.status === 'review' ? { client, id: preview.id, brain } : undefined
    // Overtaken while the brain worked, so the preview is declined there; a refused one has no id
    // and needs nothing.
    if (this.#staging !== staging) return review && this.#cancel(review)
    this.#staging = undefined
    this.#shown = review
    brain.navigate({ view: 'provider-import', preview })
  }

  async resolve(client: string, decision: ProviderImportDecision): Promise<unknown> {
    const shown = this.#shown
    if (shown?.client !== client || shown.id !== decision.id) {
      // Accepting something stale must fail visibly, whereas declining it has already come true.
      if (decision.botIds) throw new RpcError(RpcErrorCodes.invalidParams, 'provider_import_expired')
      return { ok: true }
    }
    // Cleared before the call, so a second decision can't be sent while the first is under way.
    this.#shown = undefined
    return shown.brain.requirePeer().call('providerImport.resolve', decision, { timeoutMs: RESOLVE_MS })
  }

  /** The client's window no longer shows anything. */
  dismiss(client: string): void {
    if (this.#queued?.client === client) this.#unqueue()
    if (this.#staging?.client === client) this.#staging = undefined
    if (this.#shown?.client === client) this.#cancelShown()
  }

  dispose(): void {
    this.#unqueue()
    this.#staging = undefined
    this.#cancelShown()
  }

  async #stage(intent: ProviderImportIntent, brain: Brain): Promise<ProviderImportPreview> {
    try {
      // Without the await a rejected call would leave this method uncaught.
      return await brain.requirePeer().call('providerImport.stage', intent, { timeoutMs: STAGE_MS })
    } catch {
      this.#options.logger.warn('Provider import review unavailable')
      return { status: 'refused' }
    }
  }

  #unqueue(): void {
    clearTimeout(this.#queued?.expiry)
    this.#queued = undefined
  }

  #cancelShown(): void {
    const shown = this.#shown
    this.#shown = undefined
    if (shown) this.#cancel(shown)
  }

  #cancel({ id, brain }: { readonly id: string; readonly brain: Brain }): void {
    // The async wrapper turns a throw from requirePeer into a rejection, so both kinds of failure
    // reach the catch below.
    const cancelled = async (): Promise<unknown> =>
      brain.requirePeer().call('providerImport.resolve', { id, botIds: null }, { timeoutMs: RESOLVE_MS })
    cancelled().catch(() => this.#options.logger.warn('Provider import review cleanup unavailable'))
  }
}
