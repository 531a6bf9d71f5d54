import type { LiveRun } from '../../base/liveWork.ts'

export interface SendPlace {
  groupId: string
  conversationId: string | undefined
  coordinatorBotId: string
}

export interface SendTarget {
  /** The work that takes the message. */
  run?: { runId: string; botId: string } | undefined
  /** Several could take it. */
  isAmbiguous: boolean
}

/** Whose work a message is added to: that of the one member it names, or else the coordinator's in this conversation. */
export function sendTarget(runs: ReadonlyMap<string, LiveRun>, place: SendPlace, mentioned: readonly string[]): SendTarget {
  const [botId = place.coordinatorBotId, another] = mentioned
  if (another !== undefined) return { isAmbiguous: false }
  const candidates = [...runs].filter(
    ([, run]) =>
      run.state === 'running' && run.groupId === place.groupId && run.botId === botId &&
      (mentioned.length > 0 || run.conversationId === place.conversationId),
  )
  const [candidate] = candidates
  return { run: candidates.length === 1 && candidate ? { runId: candidate[0], botId } : undefined, isAmbiguous: candidates.length > 1 }
}
