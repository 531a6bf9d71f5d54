import type { TokenUsage } from '#platform/models/stream.ts'

import { AgentError } from '../../engine/agentError.ts'
import type { RunModel } from '../../engine/runModel.ts'
import { whenRoom } from '../../engine/whenRoom.ts'
import { services as executionOf } from '../../services/execution/index.ts'
import { calls as words } from '../../words/calls.ts'
import { defineExtension } from '../extension.ts'
import { Stopwatch } from './stopwatch.ts'

/** While it waits for others, a Bot does nothing that could cost time. */
const WAITING: ReadonlySet<string> = new Set(['task_wait', 'ask_bot'])

/** Counts what a run uses, and ends it when its budget is used up. */
export const extensions = defineExtension((api, brain, run) => {
  const { budgets } = executionOf(brain)
  const watch = new Stopwatch()
  let root: string | undefined
  let isAsking = false
  const rootRunId = (): string => (root ??= budgets.open(run))
  const endRequest = (): void => {
    if (isAsking) watch.end()
    isAsking = false
  }

  api.on('turn_start', async ({ run: active }) => {
    // One that failed may be put together anew.
    endRequest()
    // The model waits for this, so it is one write.
    if (await whenRoom(brain, run.id, active.signal, () => brain.store.database.transaction(() => budgets.takeRequest(rootRunId())))) {
      active.abort(new AgentError('budget_exhausted'))
      return
    }
    isAsking = true
    watch.begin()
  })
  api.on('message_end', async ({ run: active, message, usage }) => {
    if (message.role !== 'assistant') return
    endRequest()
    const tokens = usage ? usage.input + usage.output + usage.cacheRead + usage.cacheWrite : 0
    const costUsd = usage && tokens > 0 ? costOf(usage, run.model.cost) : undefined
    const activeMillis = watch.take()
    await whenRoom(brain, run.id, active.signal, () => budgets.change(rootRunId(), (used) => ({
      activeMillis: used.activeMillis + activeMillis,
      observedTokens: used.observedTokens + tokens,
      knownCostUsd: used.knownCostUsd + (costUsd ?? 0),
      unknownUsageRequests: used.unknownUsageRequests + Number(tokens === 0),
      unknownCostRequests: used.unknownCostRequests + Number(costUsd === undefined),
    })))
  })
  api.on('tool_call', ({ run: active, refusal }) => {
    if (refusal !== undefined || !budgets.takeCall(rootRunId())) return undefined
    active.abort(new AgentError('budget_exhausted'))
    return { refusal: words.stopped }
  })
  api.on('tool_execution_start', ({ call }) => {
    if (!WAITING.has(call.name)) watch.begin()
  })
  api.on('tool_execution_end', ({ call }) => {
    if (!WAITING.has(call.name)) watch.end()
  })
  // Also what a stopped request took.
  api.on('agent_settled', async ({ run: active }) => {
    endRequest()
    const activeMillis = watch.take()
    if (activeMillis === 0) return
    await whenRoom(brain, run.id, active.signal, () => {
      if (root !== undefined) budgets.change(root, (used) => ({ activeMillis: used.activeMillis + activeMillis }))
    })
  })
})

/** In US dollars; nothing when a price isn't known, since a part would look like the whole. */
export function costOf(usage: TokenUsage, prices: RunModel['cost']): number | undefined {
  if (prices?.input == null || prices.output == null) return undefined
  // Where reading or writing the cache has no price of its own, it costs what all that is read does.
  const { input, output, cacheRead, cacheWrite } = prices
  return (usage.input * input + usage.output * output + usage.cacheRead * (cacheRead ?? input) + usage.cacheWrite * (cacheWrite ?? input)) / 1_000_000
}
