import type { Session } from '#platform/agent/session.ts'

import { defineExtension } from '../extension.ts'

/** When each session last asked its model. */
const lastAsked = new WeakMap<Session, number>()

/** Writes down how much of each request the provider had read before, which shows whether its cache holds. */
export const extensions = defineExtension((api, { logger }, { model, session }) => {
  api.on('message_end', ({ message, usage }) => {
    if (message.role !== 'assistant' || !usage) return
    const now = performance.now()
    const before = lastAsked.get(session)
    lastAsked.set(session, now)
    const { input, cacheRead, cacheWrite } = usage
    logger.info({
      module: 'agent-cache', event: 'cache_request', api: model.provider.api, input, cacheRead, cacheWrite,
      ...(before !== undefined && { intervalMs: Math.round(now - before) }),
    })
  })
})
