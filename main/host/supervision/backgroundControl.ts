/*
 * Matches each question to the brain with its later reply by a random id. `request` parks its two
 * resolvers in a map, posts the message and waits, while `settle`, `fail` or the timer ends that
 * wait from outside. The entry leaves the map in the `finally` of `request`, so the other two
 * methods never delete anything.
 */
import { randomUUID } from 'node:crypto'

import type { BackgroundBrainReply, BackgroundBrainRequest } from '#contract/brain/background.ts'
import type { BackgroundPreferences } from '#contract/wire/preferences.ts'

const TIMEOUT_MS = 90_000

export interface BackgroundControl {
  request(request: Pick<BackgroundBrainRequest, 'operation' | 'connected' | 'preferences'>): Promise<BackgroundPreferences>
  settle(reply: BackgroundBrainReply): void
  /** Fails what waits: the brain that was asked is gone. */
  fail(error: Error): void
}

interface Waiting {
  readonly resolve: (preferences: BackgroundPreferences) => void
  readonly reject: (error: Error) => void
}

/** Asks the brain on its own channel to take or give the owner's preferences, or to note that an interface came or went. */
export function createBackgroundControl(options: {
  available(): boolean
  post(message: BackgroundBrainRequest): void
}): BackgroundControl {
  const waiting = new Map<string, Waiting>()
  return {
    async request(request) {
      if (!options.available()) throw new Error('brain_unavailable')
      const id = randomUUID()
      const { promise, resolve, reject } = Promise.withResolvers<BackgroundPreferences>()
      waiting.set(id, { resolve, reject })
      const timer = setTimeout(() => reject(new Error('brain_control_timeout')), TIMEOUT_MS)
      try {
        // When `post` throws, the `finally` still clears the timer and the entry.
        options.post({ type: 'background-control', id, ...request })
        return await promise
      } finally {
        clearTimeout(timer)
        waiting.delete(id)
      }
    },
    settle({ id, ok, preferences }) {
      // A reply that comes after the timeout finds no entry and has no effect. An `ok` without
      // preferences counts as a failure.
      const request = waiting.get(id)
      if (ok && preferences) request?.resolve(preferences)
      else request?.reject(new Error('brain_control_failed'))
    },
    fail(error) {
      for (const request of waiting.values()) request.reject(error)
    },
  }
}
