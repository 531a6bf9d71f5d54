import type { AuditDetail } from '#contract/audit/detail.ts'
import type { AuditEntry } from '#contract/audit/entry.ts'
import type { AuditKind } from '#contract/audit/kind.ts'
import { hasText } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { imageReasonKey } from './images.ts'
import type { Outcome } from './outcome.ts'
import { isRoutineEntry, routineResult } from './routines.ts'
import { isCheckpoint, isEvidence } from './summary.ts'

export interface AuditResult {
  text: string
  tone: Outcome[1]
}

/** How what an entry tells of has ended. */
export function auditResult(entry: Pick<AuditEntry, 'kind' | 'detail'>, t: Translator): AuditResult {
  const [key, tone] = outcomeOf(entry)
  return { text: t(key, { code: entry.detail.exitCode ?? '', address: t('network.unknown') }), tone }
}

function outcomeOf(entry: Pick<AuditEntry, 'kind' | 'detail'>): Outcome {
  const { kind, detail } = entry
  if (isCheckpoint(entry)) return checkpoint(detail)
  if (isRoutineEntry(entry)) return routineResult(entry)
  if (isEvidence(entry)) return recorded
  const known = outcomes[kind]
  if (typeof known === 'function') return known(detail)
  const { authEvent = '' } = detail
  if (authEvent.startsWith('oauth.risk_acknowledged')) return ['audit.result.confirmed', 'muted']
  return known ?? signIns[authEvent] ?? changed
}

const done: Outcome = ['activity.done', 'muted']
const started: Outcome = ['activity.running', 'muted']
const sent: Outcome = ['audit.result.sent', 'muted']
const recorded: Outcome = ['audit.result.recorded', 'muted']
const changed: Outcome = ['audit.result.changed', 'muted']
const cancelled: Outcome = ['audit.result.cancelled', 'muted']
const failed: Outcome = ['activity.failed', 'danger']
const uncertain: Outcome = ['audit.toolJournal.result.unknown', 'warn']

/** Chooses by the entry's reason. */
const byReason = (known: Readonly<Partial<Record<string, Outcome>>>, other: Outcome) => ({ reasonCode = '' }: AuditDetail): Outcome =>
  (Object.hasOwn(known, reasonCode) ? known[reasonCode] : undefined) ?? other

function checkpoint({ reasonCode = '' }: AuditDetail): Outcome {
  const skipped = `checkpoint.skip.${reasonCode}`
  if (reasonCode === 'retained') return ['audit.checkpoint.retained', 'ok']
  return hasText(skipped) ? [skipped, 'warn'] : recorded
}

const signIns: Readonly<Partial<Record<string, Outcome>>> = {
  'oauth.connected': ['audit.result.connected', 'ok'],
  'oauth.disconnected': ['audit.result.disconnected', 'muted'],
  'oauth.failed': failed,
  'oauth.reauth_required': ['audit.result.reauth', 'warn'],
}

const outcomes: Readonly<Partial<Record<AuditKind, Outcome | ((detail: AuditDetail) => Outcome)>>> = {
  'approval.requested': ['activity.waiting', 'warn'],
  'approval.paused': ['execution.pause.approval', 'warn'],
  'approval.resolved': answer,
  'policy.denied': byReason({ invalid_input: failed, unknown_tool: failed }, ['audit.result.blocked', 'danger']),
  'grant.created': ['audit.result.remembered', 'muted'],
  'grant.revoked': ['audit.result.revoked', 'muted'],
  'yolo.changed': ({ decision, reasonCode = '' }) => ['audit.result.changed', decision === 'allow' || reasonCode.endsWith('_on') ? 'warn' : 'muted'],
  'exec.started': started,
  'exec.promoted_to_background': ['background.promoted', 'muted'],
  'exec.background.started': ['background.running', 'muted'],
  'exec.background.stopped': backgroundEnd,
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
  'image.finished': (detail) => {
    const key = imageReasonKey(detail)
    if (key === 'activity.done') return [key, 'ok']
    if ((detail.reasonCode ?? detail.reason) === 'aborted') return ['audit.result.stopped', 'warn']
    return key ? [key, 'danger'] : ['media.audit.unknownResult', 'muted']
  },
  'messages.read': byReason({ done: ['activity.done', 'ok'], stopped: ['audit.result.stopped', 'warn'] }, ['activity.failed', 'warn']),
  'autocheck.finished': byReason({
    passed: ['autoCheck.audit.passed', 'ok'],
    failed,
    timeout: ['audit.result.timedOut', 'danger'],
    blocked: ['audit.result.blocked', 'muted'],
    stopped: ['audit.result.stopped', 'muted'],
  }, recorded),
  'tool.journal.started': byReason({
    journal_retry: ['audit.toolJournal.result.retry', 'muted'],
    journal_redo: ['audit.toolJournal.result.redo', 'muted'],
  }, ['audit.toolJournal.result.recorded', 'muted']),
  'tool.journal.finished': byReason({ journal_failed: ['audit.result.failed', 'danger'] }, done),
  'tool.journal.replay_blocked': byReason({
    journal_replay_running: ['audit.toolJournal.result.running', 'muted'],
    journal_replay_unknown: uncertain,
  }, ['audit.toolJournal.result.notRepeated', 'muted']),
  'tool.journal.unknown': uncertain,
  'connector.called': ({ reasonCode = '' }) => drafts[reasonCode] ?? (reasonCode ? failed : done),
  'collaboration.queued': ({ collaborationAction = '' }) => tasks[collaborationAction] ?? ['audit.result.queued', 'muted'],
  'collaboration.completed': ({ collaborationAction }) => (collaborationAction === 'cancel' ? cancelled : ['audit.result.completed', 'muted']),
  'collaboration.cancelled': cancelled,
  'group.task.quiet': recorded,
  'skill.downloaded': byReason({ ok: ['activity.done', 'ok'], skill_link_cancelled: cancelled }, ['skills.audit.downloadFailed', 'danger']),
  'git.install': byReason({ started, cancelled, installed: ['activity.done', 'ok'] }, failed),
  'vesk.repaired': ({ veskRepair }) => {
    if (veskRepair?.outcome === 'fixed') return ['veskHealth.outcome.fixed', 'ok']
    return [veskRepair?.outcome === 'state_changed' ? 'veskHealth.outcome.state_changed' : 'veskHealth.outcome.failed', 'muted']
  },
  'computer.handoff': ({ handoff }) => ['audit.result.recorded', handoff === 'shown' ? 'warn' : handoff === 'continued' ? 'ok' : 'muted'],
  'browser.takeover': done,
  'browser.data_cleared': done,
  'browser.tab_closed': done,
  'browser.local_opened': done,
  'browser.user_opened': done,
  'credential.filled': ({ reasonCode }) => (reasonCode === undefined || reasonCode === 'filled' ? done : failed),
}

const drafts: Readonly<Partial<Record<string, Outcome>>> = {
  draft_duplicate: ['draft.duplicateSkipped', 'muted'],
  draft_created: ['draft.status.pending', 'warn'],
  draft_sending: ['draft.status.sending', 'warn'],
  draft_sent: ['draft.status.sent', 'ok'],
  draft_discarded: ['draft.status.discarded', 'muted'],
  draft_cancelled: ['draft.status.discarded', 'muted'],
  draft_unknown: ['draft.status.unknown', 'warn'],
  draft_failed: ['draft.status.failed', 'danger'],
}
const tasks: Readonly<Partial<Record<string, Outcome>>> = {
  assign: ['audit.result.assigned', 'muted'],
  return: ['audit.result.returned', 'muted'],
  ask: ['audit.result.reminded', 'muted'],
}

function answer({ reasonCode, status, decision, actor }: AuditDetail): Outcome {
  if (reasonCode === 'workspace_folder_added') return ['policy.reason.workspace_folder_added', 'muted']
  if (reasonCode === 'yolo' && decision === 'allow') return ['yolo.audit.allowed', 'warn']
  if (status === 'expired' || status === 'auto_denied') return ['audit.result.expired', 'warn']
  if (status === 'cancelled') return cancelled
  if (status === 'allowed' || decision === 'allow') {
    if (actor === 'user') return ['activity.allowed', 'ok']
    return [actor === 'automatic' ? 'activity.autoAllowed' : 'activity.allowedUnknown', 'muted']
  }
  if (status === 'denied' || decision === 'deny') return [actor === 'user' ? 'activity.denied' : 'activity.deniedUnknown', 'danger']
  return recorded
}

function end({ stopped, timedOut, exitCode, noMatches }: AuditDetail): Outcome {
  // Whatever ran too long was stopped for it.
  if (timedOut) return ['audit.result.timedOut', 'warn']
  if (stopped) return ['audit.result.stopped', 'warn']
  if (typeof exitCode !== 'number') return recorded
  if (noMatches) return ['activity.noMatches', 'muted']
  return exitCode === 0 ? ['activity.exitDone', 'muted'] : ['activity.exitFailed', 'danger']
}

function backgroundEnd({ reasonCode = '' }: AuditDetail): Outcome {
  const key = `backgroundLog.reason.${reasonCode}`
  const isKnown = reasonCode !== 'exited' && hasText(key)
  return [isKnown ? key : 'audit.result.stopped', reasonCode === 'exposed' || reasonCode === 'failed' ? 'warn' : 'muted']
}
