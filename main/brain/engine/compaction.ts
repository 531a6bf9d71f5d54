import { contextBudget, planCompaction, summarize } from '#platform/agent/compaction.ts'
import { contextOf, contextTokens } from '#platform/agent/context.ts'
import type { Session } from '#platform/agent/session.ts'

import type { RunModel } from './runModel.ts'

/** Whether a session is about to outgrow the model that reads it. */
export const isTooLong = (session: Session, { contextWindow }: RunModel): boolean =>
  contextTokens(contextOf(session.entries)) >= contextBudget(contextWindow).triggerTokens

/** Puts a summary in the place of all but the latest turns; false when there is nothing that it could replace. */
export async function compact(session: Session, model: RunModel, redact: (text: string) => string, signal: AbortSignal): Promise<boolean> {
  const plan = planCompaction(session.entries, Math.floor(model.contextWindow / 5))
  if (!plan) return false
  const entry = await summarize(plan, model, model.contextWindow, signal)
  // A secret that was mentioned once must not stay in all that follows.
  session.append({ ...entry, summary: redact(entry.summary) })
  return true
}
