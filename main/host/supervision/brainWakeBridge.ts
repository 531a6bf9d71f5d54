/*
 * Sends control questions to the brain and matches the replies by a random id. The four asking
 * methods all go through `request`, which parks its resolvers in a map and waits. A reply, an
 * abort, the timer or a disconnect settles the promise, and whichever comes first wins. The
 * `finally` of `request` then takes away timer, listener and entry.
 */
import { randomUUID } from 'node:crypto'

import {
  BrainWakeReplySchema, BrainWakeRequestSchema,
  type BrainSleepTicket, type BrainWakeControl, type BrainWakeReason, type BrainWakeRequest, type BrainWakeResult, type WakePlan,
} from '#contract/brain/wake.ts'

const TIMEOUT_MS = 30_000
const MAX_WAITING = 16

export interface BrainWakeBridge {
  report(signal?: AbortSignal): Promise<BrainWakeResult>
  prepare(plan: Pick<WakePlan, 'epoch' | 'revision'>, signal?: AbortSignal): Promise<BrainWakeResult>
  commit(ticket: BrainSleepTicket, signal?: AbortSignal): Promise<BrainWakeResult>
  resume(reason: BrainWakeReason, signal?: AbortSignal): Promise<BrainWakeResult>
  /** True when the message was a reply to one of these requests, even a late one. */
  receive(message: unknown): boolean
  disconnected(): void
}

interface Waiting {
  readonly resolve: (result: BrainWakeResult) => void
  readonly reject: (error: Error) => void
}

/** Asks the brain whether it may sleep, and puts it to sleep or wakes it. `send` throws when there is nobody to ask. */
export function createBrainWakeBridge(send: (request: BrainWakeRequest) => void): BrainWakeBridge {
  const waiting = new Map<string, Waiting>()

  const request = async (control: BrainWakeControl, signal?: AbortSignal): Promise<BrainWakeResult> => {
    // A signal that has already aborted fires no event, so the listener below would never hear of
    // it.
    signal?.throwIfAborted()
    // Nothing is awaited between this check and `waiting.set`, so calls made at the same moment
    // can't exceed the limit.
    if (waiting.size >= MAX_WAITING) throw new Error('brain_wake_busy')
    const id = randomUUID()
    const { promise, resolve, reject } = Promise.withResolvers<BrainWakeResult>()
    const cancel = (): void => reject(new Error('brain_wake_cancelled'))
    const timer = setTimeout(() => reject(new Error('brain_wake_timeout')), TIMEOUT_MS)
    signal?.addEventListener('abort', cancel, { once: true })
    waiting.set(id, { resolve, reject })
    try {
      send(BrainWakeRequestSchema.parse({ type: 'brain-wake-request', id, control }))
    } catch {
      // Covers a control that the schema refuses as well as a `send` that throws. Rejecting the
      // promise instead of throwing here leads through the one cleanup below.
      reject(new Error('brain_wake_unavailable'))
    }
    try {
      return await promise
    } finally {
      clearTimeout(timer)
      signal?.removeEventListener('abort', cancel)
      waiting.delete(id)
    }
  }

  return {
    report: (signal) => request({ operation: 'report' }, signal),
    prepare: ({ epoch, revision }, signal) => request({ operation: 'prepare', epoch, revision }, signal),
    commit: (ticket, signal) => request({ operation: 'commit', ticket }, signal),
    resume: (reason, signal) => request({ operation: 'resume', reason }, signal),
    receive(message) {
      const reply = BrainWakeReplySchema.safeParse(message)
      // False leaves the message to the caller, since it is no wake reply.
      if (!reply.success) return false
      const { id, ok, result } = reply.data
      // A late reply finds no entry and is ignored, yet still counts as received. An `ok` without
      // a result is a failure.
      if (ok && result) waiting.get(id)?.resolve(result)
      else waiting.get(id)?.reject(new Error('brain_wake_failed'))
      return true
    },
    disconnected() {
      for (const { reject } of waiting.values()) reject(new Error('brain_wake_disconnected'))
    },
  }
}
