export interface SessionCandidate {
  file: string
  runId: string
  botId: string
  conversationId: string
  runKind: string
  runStatus: string
  factSeq: number
  marker: { seq: number; kind: string; throughSeq: number; sessionEntryId: string | null } | null
}

/** What start-up compares to find the agent session files that lag behind the event log; belongs to `RunEventsRepo`. */
export interface SessionCandidates {
  sessionTailCandidates(after?: string, limit?: number): SessionCandidate[]
  sessionFactSeq(file: string): number
}
