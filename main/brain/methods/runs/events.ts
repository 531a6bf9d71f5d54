/*
 * Pages through the public events of a run by sequence number, and adds the run's outcome to an
 * event that ends it.
 */
import { isTerminalRunEvent, type RunEventSummary } from '#contract/runs/events.ts'

import { defineMethods } from '../handlers.ts'

export const methods = defineMethods(({ store }) => ({
  'runs.events': ({ runId, afterSeq, limit }) => {
    const { events, settled } = store.runEvents.publicPage(runId, afterSeq, limit)
    // The run's state is looked up only when this page holds a terminal event.
    const outcome = events.some(({ kind }) => isTerminalRunEvent(kind)) ? store.runEvents.state(runId)?.terminal : undefined
    const summaries = events.flatMap(({ conversationId, ...event }): RunEventSummary[] =>
      (conversationId === null ? [] : [{ ...event, runId, conversationId, ...(isTerminalRunEvent(event.kind) && outcome && { outcome }) }]))
    // Taken from the unfiltered events: a page whose events all lack a conversation comes back
    // empty, yet still moves the reader on. Without events, afterSeq is returned unchanged.
    return { events: summaries, nextSeq: events.at(-1)?.seq ?? afterSeq, settled }
  },
}))
