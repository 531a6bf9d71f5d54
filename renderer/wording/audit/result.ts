import type { AuditDetail } from '#contract/audit/detail.ts'
import type { AuditEntry } from '#contract/audit/entry.ts'
import type { AuditKind } from '#contract/audit/kind.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

export interface AuditResult {
  text: string
  tone: 'ok' | 'warn' | 'danger' | 'muted'
}
type Outcome = readonly [key: TextKey, tone: AuditResult['tone']]

/** How what an entry tells of has ended. */
export function auditResult({ kind, detail }: Pick<AuditEntry, 'kind' | 'detail'>, t: Translator): AuditResult {
  const [key, tone] = outcomeOf(kind, detail)
  return { text: t(key, { code: detail.exitCode ?? '' }), tone }
}

function outcomeOf(kind: AuditKind, detail: AuditDetail): Outcome {
  const known = outcomes[kind]
  if (typeof known === 'function') return known(detail)
  return known ?? signIns[detail.authEvent ?? ''] ?? ['audit.result.changed', 'muted']
}

const done: Outcome = ['activity.done', 'muted']
const started: Outcome = ['activity.running', 'muted']
const sent: Outcome = ['audit.result.sent', 'muted']
const uncertain: Outcome = ['audit.toolJournal.result.unknown', 'warn']

const signIns: Readonly<Partial<Record<string, Outcome>>> = {
  'oauth.connected': ['audit.result.connected', 'ok'],
  'oauth.disconnected': ['audit.result.disconnected', 'muted'],
  'oauth.failed': ['activity.failed', 'danger'],
  'oauth.reauth_required': ['audit.result.reauth', 'warn'],
}

const checks: Readonly<Partial<Record<string, Outcome>>> = {
  passed: ['autoCheck.audit.passed', 'ok'],
  failed: ['activity.failed', 'danger'],
  timeout: ['audit.result.timedOut', 'danger'],
  blocked: ['audit.result.blocked', 'muted'],
  stopped: ['audit.result.stopped', 'muted'],
}

const outcomes: Readonly<Partial<Record<AuditKind, Outcome | ((detail: AuditDetail) => Outcome)>>> = {
  'approval.requested': ['activity.waiting', 'warn'],
  'approval.paused': ['activity.waiting', 'warn'],
  'approval.resolved': answer,
  'policy.denied': ({ reasonCode }) =>
    reasonCode === 'invalid_input' || reasonCode === 'unknown_tool' ? ['activity.failed', 'danger'] : ['audit.result.blocked', 'danger'],
  'grant.created': ['audit.result.remembered', 'muted'],
  'grant.revoked': ['audit.result.revoked', 'muted'],
  'yolo.changed': ({ decision }) => ['audit.result.changed', decision === 'allow' ? 'warn' : 'muted'],
  'exec.started': started,
  'exec.background.started': started,
  'exec.promoted_to_background': started,
  'exec.background.stopped': ({ reasonCode }) => ['audit.result.stopped', reasonCode === 'exposed' || reasonCode === 'failed' ? 'warn' : 'muted'],
  'exec.finished': end,
  'file.read': done,
  'file.written': done,
  'file.sent': done,
  'file.revealed': done,
  'web.fetched': done,
  'provider.imported': done,
  'search.sent': sent,
  'image.loaded': sent,
  'image.started': started,
  'image.finished': ({ reasonCode }) => {
    if (reasonCode === 'done') return ['activity.done', 'ok']
    return reasonCode === 'aborted' ? ['audit.result.stopped', 'warn'] : ['activity.failed', 'danger']
  },
  'autocheck.finished': ({ reasonCode = '' }) => checks[reasonCode] ?? ['audit.result.recorded', 'muted'],
  'delivery.evidence': ['audit.result.recorded', 'muted'],
  'messages.read': ({ reasonCode }) => {
    if (reasonCode === 'stopped') return ['audit.result.stopped', 'warn']
    return reasonCode === undefined || reasonCode === 'done' ? ['activity.done', 'ok'] : ['activity.failed', 'warn']
  },
  'tool.journal.started': started,
  'tool.journal.finished': ({ reasonCode }) => (reasonCode === 'journal_failed' ? ['activity.failed', 'danger'] : done),
  'tool.journal.replay_blocked': ({ reasonCode }) => (reasonCode === 'journal_replay_unknown' ? uncertain : ['audit.toolJournal.result.notRepeated', 'muted']),
  'tool.journal.unknown': uncertain,
  'collaboration.completed': ['audit.result.completed', 'muted'],
  'collaboration.cancelled': ['audit.result.cancelled', 'muted'],
}

function answer({ reasonCode, status, decision, actor }: AuditDetail): Outcome {
  if (reasonCode === 'yolo' && decision === 'allow') return ['yolo.audit.allowed', 'warn']
  if (status === 'expired' || status === 'auto_denied') return ['audit.result.expired', 'warn']
  if (status === 'cancelled') return ['audit.result.cancelled', 'muted']
  if (status === 'allowed' || decision === 'allow') {
    if (actor === 'user') return ['activity.allowed', 'ok']
    return [actor === 'automatic' ? 'activity.autoAllowed' : 'activity.allowedUnknown', 'muted']
  }
  if (status === 'denied' || decision === 'deny') return [actor === 'user' ? 'activity.denied' : 'activity.deniedUnknown', 'danger']
  return ['audit.result.recorded', 'muted']
}

function end({ toolName, stopped, timedOut, exitCode, noMatches }: AuditDetail): Outcome {
  if (toolName === 'delivery_evidence') return ['audit.result.recorded', 'muted']
  // Whatever ran too long was stopped for it.
  if (timedOut) return ['audit.result.timedOut', 'warn']
  if (stopped) return ['audit.result.stopped', 'warn']
  if (typeof exitCode !== 'number') return ['audit.result.recorded', 'muted']
  if (noMatches) return ['activity.noMatches', 'muted']
  return exitCode === 0 ? ['activity.exitDone', 'muted'] : ['activity.exitFailed', 'danger']
}
