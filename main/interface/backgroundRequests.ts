/*
 * Answers requests that arrive on the background channel by looking the method up in a table,
 * running it and wrapping the outcome as `ok` with a result or as a refusal. Most handlers pass
 * through `control` to the owner and parse what comes back, while restart and stop call the
 * functions given. Failures become a code and a fixed message, so the channel gets an answer
 * either way.
 */
import * as z from 'zod'

import { DesktopBackgroundMethods, IndependentBackgroundMethods, ProviderImportMethods } from '#contract/desktop/background.ts'
import { BACKGROUND_CHANNEL } from '#contract/desktop/channels.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { BackgroundControl } from '#contract/wire/control.ts'
import type { ShellWindow } from '#platform/shell/api.ts'

export interface BackgroundRequestOptions {
  window: Pick<ShellWindow, 'handle'>
  control: (control: BackgroundControl) => Promise<unknown>
  /** Whether the person has the window before them. */
  inFront: () => boolean
  /** Starts the brain anew. */
  restart: () => Promise<unknown>
  /** Ends the application and the owner with it. */
  stopService: () => void
}

const RequestSchema = z.strictObject({ method: z.string(), params: z.unknown().optional() })
/**
 * Counts requests still running at the same time, not requests per period: the 17th is refused
 * while 16 are pending.
 */
const MAX_REQUESTS = 16

/** Answers what the page asks about the brain and its owner. Gives how to stop. */
export function serveBackgroundRequests({ window, control, inFront, restart, stopService }: BackgroundRequestOptions): () => void {
  const { 'background.preferences': preferences } = IndependentBackgroundMethods
  const { 'desktop.providerImport.resolve': providerImport } = ProviderImportMethods
  const handlers: Readonly<Record<string, (params: unknown) => unknown>> = {
    'background.state': async () => DesktopBackgroundMethods['background.state'].result.parse(await control({ type: 'brain-state' })),
    'background.restart': restart,
    'background.serviceState': () => control({ type: 'state' }),
    'background.preferences': async (params) =>
      preferences.result.parse(await control({ type: 'preferences', patch: preferences.params.parse(params) })),
    'background.stopService': () => {
      stopService()
      return { status: 'requested' }
    },
    'desktop.providerImport.resolve': async (params) => {
      const decision = providerImport.params.parse(params)
      // Null `botIds` passes without focus. An empty list is truthy, so it needs the window in
      // front just like a filled one.
      if (decision.botIds && !inFront()) throw new RpcError(RpcErrorCodes.closed, 'provider_import_unfocused')
      return providerImport.result.parse(await control({ type: 'provider-import-decide', decision }))
    },
  }
  let requests = 0
  return window.handle(BACKGROUND_CHANNEL, async (value, sender) => {
    // Refused here before the count goes up, so these requests never take a place that `finally`
    // would have to give back.
    if (!sender.mainFrame || requests >= MAX_REQUESTS) return refusal(RpcErrorCodes.closed, 'background_unavailable')
    requests += 1
    try {
      const { method, params } = RequestSchema.parse(value)
      // A plain lookup would also find inherited names such as `toString`; `hasOwn` limits the
      // page to the methods listed above.
      const handler = Object.hasOwn(handlers, method) ? handlers[method] : undefined
      if (!handler) return refusal(RpcErrorCodes.internal, 'background_request_failed')
      // The `await` must stay inside the `try`: without it a rejection would skip the `catch`, and
      // the place would be freed while the work still runs.
      return { ok: true, result: await handler(params) }
    } catch (error) {
      // The page gets the code of an `RpcError` but not its text.
      return refusal(codeOf(error), 'background_request_failed')
    } finally {
      requests -= 1
    }
  })
}

const refusal = (code: number, message: string): object => ({ ok: false, code, message })

function codeOf(error: unknown): number {
  if (error instanceof RpcError) return error.code
  return error instanceof z.ZodError ? RpcErrorCodes.invalidParams : RpcErrorCodes.internal
}
