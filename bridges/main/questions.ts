/*
 * Decides which questions of the page reach the process, and which of its answers come back.
 * Parameters are checked against the method's schema before a request and results after it, with
 * two counters limiting how many requests run at once. There are two ways to fail: a refused
 * question gives `undefined`, while an accepted one whose request or result fails gives an answer
 * with a fixed message.
 */
import {
  DesktopBackgroundMethods,
  DesktopRestartRequestSchema,
  DesktopRestartResultSchema,
  IndependentBackgroundMethods,
  ProviderImportMethods,
} from '#contract/desktop/background.ts'
import * as channels from '#contract/desktop/channels.ts'
import { SYSTEM_PROXY_URL } from '#contract/desktop/systemProxy.ts'
import { DesktopUpdateActionSchema, DesktopUpdateStateSchema } from '#contract/desktop/updates.ts'
import type { MethodTable } from '#contract/rpc/tables.ts'
import type { ShellBridge } from '#platform/shell/bridge/types.ts'

import type { BridgeAnswer, BridgeQuestion } from './messages.ts'

const methods: MethodTable = {
  ...DesktopBackgroundMethods,
  ...IndependentBackgroundMethods,
  ...ProviderImportMethods,
  'app.restart': { params: DesktopRestartRequestSchema, result: DesktopRestartResultSchema },
}

/**
 * Counted here as well as in the page's half, because scripts of the page can post questions
 * without going through `veskbot`.
 */
const MAX_BACKGROUND_REQUESTS = 16
const MAX_UPDATE_REQUESTS = 8

/** Passes the page's questions on to the process. Nothing outside the contract leaves the page or comes back to it. */
export class Questions {
  readonly #shell: Pick<ShellBridge, 'request'>
  #backgroundRequests = 0
  #updateRequests = 0

  constructor(shell: Pick<ShellBridge, 'request'>) {
    this.#shell = shell
  }

  /** Gives nothing for what the page has no right to ask: it gets no answer. */
  async answer(question: BridgeQuestion): Promise<BridgeAnswer | undefined> {
    // The page may send any value as `ask`; one that matches no case falls through and gives
    // `undefined`.
    switch (question.ask) {
      case 'background': return await this.#background(question.method, question.params)
      case 'updates': return await this.#updates(question.action)
      case 'system-proxy': {
        // A failed request and an address that does not fit the pattern both give null, so the
        // caller sees no proxy instead of an error.
        const proxy = await this.#shell.request(channels.SYSTEM_PROXY_CHANNEL).catch(() => null)
        return { ok: true, result: typeof proxy === 'string' && SYSTEM_PROXY_URL.test(proxy) ? proxy : null }
      }
      case 'export-logs':
        return { ok: true, result: await this.#shell.request(channels.EXPORT_LOGS_CHANNEL).catch(() => 'failed') }
    }
  }

  async #background(method: string, params: unknown): Promise<BridgeAnswer | undefined> {
    // Looks only at the table's own entries; a plain lookup of `toString` would find the inherited
    // function.
    const entry = Object.hasOwn(methods, method) ? methods[method] : undefined
    // Refuses before the counter is raised, so `finally` gives back only places that were taken.
    if (this.#backgroundRequests >= MAX_BACKGROUND_REQUESTS || !entry?.params.safeParse(params).success) return undefined
    this.#backgroundRequests += 1
    try {
      const answer = method === 'app.restart'
        ? await this.#shell.request(channels.DESKTOP_RESTART_CHANNEL, params)
        : await this.#shell.request(channels.BACKGROUND_CHANNEL, { method, params })
      if (typeof answer === 'object' && answer && 'ok' in answer && answer.ok === true && 'result' in answer) {
        // `parse` throws if the result does not fit, and the catch below turns that into the same
        // failure as a rejected request.
        return { ok: true, result: entry.result.parse(answer.result) }
      }
    } catch {
      // The process's own reasons stay with it.
    } finally {
      this.#backgroundRequests -= 1
    }
    return { ok: false, message: 'background_request_failed' }
  }

  async #updates(value: unknown): Promise<BridgeAnswer | undefined> {
    // The page sends the bare action, and the schema describes an object that holds it.
    const action = DesktopUpdateActionSchema.safeParse({ action: value }).data
    if (!action || this.#updateRequests >= MAX_UPDATE_REQUESTS) return undefined
    this.#updateRequests += 1
    try {
      return { ok: true, result: DesktopUpdateStateSchema.parse(await this.#shell.request(channels.UPDATES_CHANNEL, action)) }
    } catch {
      return { ok: false, message: 'updates_unavailable' }
    } finally {
      this.#updateRequests -= 1
    }
  }
}
