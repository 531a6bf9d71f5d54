import type { Database } from '../base/database.ts'
import { refuse } from '../base/errors.ts'

/** An agent session file and how far it and the event log have come. */
export interface SessionCandidate {
  file: string
  /** Of the newest run that writes the file, which answers for it. */
  runId: string
  botId: string
  conversationId: string
  runKind: string
  runStatus: string
  /** The newest event that the file must reflect; 0 when there is none. */
  factSeq: number
  /** The newest note that the file was brought into line, and with which event. */
  marker: { seq: number; kind: string; throughSeq: number; sessionEntryId: string | null } | null
}

/** Events at a run's end never add to its session file, and markers only tell about it. */
const isFact = `kind NOT IN ('run.finished', 'run.interrupted', 'run.stopped', 'run.sealed') AND substr(kind, 1, 8) <> 'session.'`
const isMarker = "kind IN ('session.synced', 'session.backfilled', 'session.interrupted')"

const newestOf = (runs: string, condition: string): string =>
  `(SELECT max((SELECT seq FROM run_events WHERE run_id = runs.id AND ${condition} ORDER BY seq DESC LIMIT 1)) FROM runs WHERE ${runs})`

/** The agent session files in the order of their paths, a page after the last one. */
export function sessionTailCandidates(database: Database, after = '', limit = 100): SessionCandidate[] {
  if (!Number.isSafeInteger(limit) || limit < 1 || limit > 500) refuse('Invalid session candidate limit')
  const rows = database.all<Omit<SessionCandidate, 'marker'> & { markerSeq: number | null; kind: string; throughSeq: unknown; sessionEntryId: string | null }>(
    `WITH files AS (
      SELECT session_file AS file, max(rowid) AS owner FROM runs WHERE session_file > ? GROUP BY session_file ORDER BY session_file LIMIT ?
    ), tails AS (
      SELECT file, owner, coalesce(${newestOf('session_file = file', isFact)}, 0) AS factSeq,
        ${newestOf('session_file = file', isMarker)} AS markerSeq
      FROM files
    )
    SELECT file, run.id AS runId, run.bot_id AS botId, run.conversation_id AS conversationId, run.kind AS runKind,
      run.status AS runStatus, factSeq, markerSeq, marker.kind, marker.payload ->> '$.throughSeq' AS throughSeq,
      marker.session_entry_id AS sessionEntryId
    FROM tails JOIN runs AS run ON run.rowid = owner LEFT JOIN run_events AS marker ON marker.seq = markerSeq
    ORDER BY file`,
    after,
    limit,
  )
  return rows.map(({ markerSeq, kind, throughSeq, sessionEntryId, ...candidate }) => ({
    ...candidate,
    marker:
      markerSeq === null
        ? null
        : { seq: markerSeq, kind, throughSeq: Number.isSafeInteger(throughSeq) ? Number(throughSeq) : 0, sessionEntryId },
  }))
}

/** The newest event that a session file must reflect; a marker records it as its `throughSeq`. */
export function sessionFactSeq(database: Database, file: string): number {
  return database.get<{ seq: number }>(`SELECT coalesce(${newestOf('session_file = ?', isFact)}, 0) AS seq`, file)?.seq ?? 0
}
