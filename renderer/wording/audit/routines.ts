/*
 * Turns audit entries about routines into dictionary keys: one for the sentence, one with a tone
 * for the outcome, one for the reason. An entry first passes isRoutineEntry, whose narrowing lets
 * the tables be indexed by kind. routineSummary and routineResult read the same two tables for
 * answered proposals and permissions, so sentence and outcome stay in step. Nothing is translated
 * here; auditSummary hands the key to its translator.
 */
import type { AuditDetail } from '#contract/audit/detail.ts'
import type { AuditEntry } from '#contract/audit/entry.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import type { Outcome } from './outcome.ts'

/**
 * Picked by prefix from the contract's kinds, so a newly added routine kind fails to compile until
 * summaries, a full Record, has a row for it.
 */
type RoutineKind = Extract<AuditEntry['kind'], `routine.${string}`>
type Told = Pick<AuditEntry, 'detail'> & { kind: RoutineKind }

export const isRoutineEntry = <E extends Pick<AuditEntry, 'kind' | 'detail'>>(entry: E): entry is E & Told => entry.kind.startsWith('routine.')

const summaries: Readonly<Record<RoutineKind, TextKey>> = {
  'routine.created': 'audit.routine.created',
  'routine.updated': 'audit.routine.updated',
  'routine.deleted': 'audit.routine.deleted',
  'routine.paused': 'audit.routine.paused',
  'routine.resumed': 'audit.routine.resumed',
  'routine.proposed': 'audit.routine.proposed',
  'routine.proposal.resolved': 'audit.routine.proposalResolved',
  'routine.preauth.allowed': 'audit.routine.preauthRecorded',
  'routine.preauth.revoked': 'audit.routine.preauthRevoked',
  'routine.run.cancelled': 'audit.routine.runStopped',
}
/**
 * Keyed by the detail's reason, while permissions is keyed by reasonCode. With reason expired, the
 * sentence is audit.routine.proposalExpired and the outcome is audit.result.expired in warn.
 */
const proposals: Readonly<Partial<Record<string, readonly [summary: TextKey, result: Outcome]>>> = {
  accepted: ['audit.routine.proposalAccepted', ['audit.result.confirmed', 'muted']],
  declined: ['audit.routine.proposalDeclined', ['audit.result.declined', 'muted']],
  expired: ['audit.routine.proposalExpired', ['audit.result.expired', 'warn']],
}
const permissions: Readonly<Partial<Record<string, readonly [summary: TextKey, result: Outcome]>>> = {
  explicit_consent: ['audit.routine.preauthGranted', ['audit.result.confirmed', 'muted']],
  routine_preauth: ['audit.routine.preauthUsed', ['activity.autoAllowed', 'muted']],
}

export function routineSummary({ kind, detail: { reason = '', reasonCode = '', source } }: Told): TextKey {
  if (kind === 'routine.proposal.resolved') return proposals[reason]?.[0] ?? summaries[kind]
  if (kind === 'routine.preauth.allowed') return permissions[reasonCode]?.[0] ?? summaries[kind]
  // A cancelled run has a sentence of its own only if it came from a trial; its outcome stays
  // audit.result.stopped either way.
  return kind === 'routine.run.cancelled' && source === 'trial' ? 'audit.routine.trialStopped' : summaries[kind]
}

/**
 * The two kinds left out, routine.proposal.resolved and routine.preauth.allowed, depend on how
 * they were answered, so routineResult looks in the tables above for them.
 */
const results: Readonly<Partial<Record<RoutineKind, Outcome>>> = {
  'routine.created': ['audit.result.created', 'muted'],
  'routine.updated': ['audit.result.changed', 'muted'],
  'routine.deleted': ['audit.result.deleted', 'muted'],
  'routine.paused': ['audit.result.paused', 'warn'],
  'routine.resumed': ['audit.result.resumed', 'muted'],
  'routine.proposed': ['activity.waiting', 'warn'],
  'routine.preauth.revoked': ['audit.result.revoked', 'muted'],
  'routine.run.cancelled': ['audit.result.stopped', 'muted'],
}

export function routineResult({ kind, detail: { reason = '', reasonCode = '' } }: Told): Outcome {
  const answered = kind === 'routine.proposal.resolved' ? proposals[reason] : kind === 'routine.preauth.allowed' ? permissions[reasonCode] : undefined
  // An answer without a row falls through results as well, since its kind is not listed there, and
  // ends as recorded in muted.
  return answered?.[1] ?? results[kind] ?? ['audit.result.recorded', 'muted']
}

const reasons: Readonly<Partial<Record<string, TextKey>>> = {
  pause_all: 'audit.routine.pauseAll',
  away_7d: 'audit.routine.away',
  trigger_error: 'audit.routine.triggerError',
  bot_archived: 'audit.routine.botArchived',
  resume_away: 'audit.routine.resumeAway',
  cancelled: 'audit.reason.stopped',
  routine_preauth: 'audit.routine.preauthUsed',
  explicit_consent: 'audit.result.confirmed',
  workflow_retired: 'audit.routine.workflowRetired',
  workflow_saved_plan: 'audit.routine.workflowSavedPlan',
  workflow_unavailable: 'audit.routine.workflowUnavailable',
  workflow_retire_failed: 'audit.routine.workflowRetireFailed',
}

/** Why a routine was stopped, or goes on again. */
export function routineReason(kind: RoutineKind, { reasonCode, reason = '' }: AuditDetail): TextKey | undefined {
  // A reasonCode that is set wins even when the table lacks it; reason counts only when reasonCode
  // is null or undefined.
  const code = reasonCode ?? reason
  // The code pause_all can stand on both sides of a pause, so the kind decides: resumed gives
  // resumeAll, other kinds give pauseAll.
  return kind === 'routine.resumed' && code === 'pause_all' ? 'audit.routine.resumeAll' : reasons[code]
}
