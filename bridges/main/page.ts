/*
 * Builds the `veskbot` object and turns its calls into messages that the window posts to itself
 * for the privileged half. A question carries a random id, under which its resolver waits in a map
 * until an answer with that id arrives. Background calls add a limit on how many run at once and a
 * time limit. Ports and update states arrive unasked for by id, as messages of their own types
 * that go straight to a callback.
 */
import type { MainBridge } from '#contract/desktop/bridge.ts'

import { type BridgeAnswer, type BridgeQuestion, onOwnMessage, postToSelf } from './messages.ts'

const MAX_BACKGROUND_REQUESTS = 16
const BACKGROUND_MS = 30_000

/** Puts `veskbot` into the page. It holds no privilege, only the page's own ports, counters and time limits. */
export function install({ platform, liveIsland }: Pick<MainBridge, 'platform' | 'liveIsland'>): void {
  const answers = new Map<string, (answer: BridgeAnswer) => void>()
  onOwnMessage('veskbot:answer', ({ id, answer }) => {
    // An id that is no longer in the map is ignored, such as that of an answer that comes after
    // its question has timed out.
    if (id !== undefined && answer) answers.get(id)?.(answer)
  })

  // Stores the resolver before it posts, so the answer finds it. `expire` receives a function that
  // settles the question as failed; whichever comes first, that or the answer, counts, and the
  // entry is removed either way.
  function ask(question: BridgeQuestion, expire?: (giveUp: (message: string) => void) => void): Promise<BridgeAnswer> {
    const id = crypto.randomUUID()
    const { promise, resolve } = Promise.withResolvers<BridgeAnswer>()
    answers.set(id, resolve)
    expire?.((message) => resolve({ ok: false, message }))
    postToSelf({ type: 'veskbot:question', id, question })
    return promise.finally(() => answers.delete(id))
  }

  let backgroundRequests = 0
  // The privileged half checks every result against its method, so the types that `MainBridge` gives hold.
  async function background<Result>(method: string, params?: unknown): Promise<Result> {
    // Thrown before the counter is raised, so a refused call does not lower it in `finally`.
    if (backgroundRequests >= MAX_BACKGROUND_REQUESTS) throw new Error('background_busy')
    backgroundRequests += 1
    let timer = 0
    try {
      const answer = await ask({ ask: 'background', method, params }, (giveUp) => {
        // The third argument is passed to `giveUp` as its message. The timer is needed because the
        // privileged half stays silent about questions it refuses.
        timer = window.setTimeout(giveUp, BACKGROUND_MS, 'background_timeout')
      })
      if (!answer.ok) throw new Error(answer.message || 'background_request_failed')
      return answer.result as Result
    } finally {
      clearTimeout(timer)
      backgroundRequests -= 1
    }
  }

  async function result<Result>(question: BridgeQuestion, failure: string): Promise<Result> {
    const answer = await ask(question)
    if (!answer.ok) throw new Error(failure)
    return answer.result as Result
  }

  // `Object.freeze` reaches only one level deep, which is why the nested objects are frozen on
  // their own.
  const veskbot: MainBridge = {
    platform,
    liveIsland,
    restartApp: () => background('app.restart', { action: 'restart' }),
    resolveProviderImport: (decision) => background('desktop.providerImport.resolve', decision),
    background: Object.freeze({
      state: () => background('background.state'),
      restart: () => background('background.restart'),
      serviceState: () => background('background.serviceState'),
      preferences: (patch) => background('background.preferences', patch),
      stopService: () => background('background.stopService'),
    } satisfies MainBridge['background']),
    onPort(callback) {
      // The listener is in place before the port is asked for, since a port that arrives earlier
      // would be lost.
      const stop = onOwnMessage('veskbot:port', ({ scheduled }, port) => {
        if (port) callback(port, { scheduled: scheduled === true })
      })
      postToSelf({ type: 'veskbot:port-request' })
      return stop
    },
    onBrowserFrames: (callback) =>
      onOwnMessage('veskbot:browser-frames', ({ botId, groupId }, port) => {
        if (port && botId !== undefined) callback(botId, port, groupId)
      }),
    updates: Object.freeze({
      run: (action) => result({ ask: 'updates', action }, 'updates_unavailable'),
      onState: (callback) => onOwnMessage('veskbot:updates-state', ({ state }) => callback(state as Parameters<typeof callback>[0])),
    } satisfies MainBridge['updates']),
    systemProxy: () => result({ ask: 'system-proxy' }, 'system_proxy_unavailable'),
    exportLogs: () => result({ ask: 'export-logs' }, 'log_export_unavailable'),
  }
  // Neither writable nor configurable, so that no script of the page can put its own in this place.
  Object.defineProperty(window, 'veskbot', { value: Object.freeze(veskbot), enumerable: true })
}
