import type { AuditDetail } from '#contract/audit/detail.ts'
import type { AuditKind } from '#contract/audit/kind.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { policyReasonKey } from '../../common/failureText.ts'

/** Where the log says it in other words than a request does, which speaks of what is still to come. */
const keys: Readonly<Partial<Record<string, TextKey>>> = {
  outside_workplace_send_denied: 'audit.reason.sendOutside',
  outside_workplace_reveal_denied: 'audit.reason.revealOutside',
  reveal_not_requested: 'audit.reason.revealNotRequested',
  reveal_confirmation_required: 'audit.reason.revealConfirmation',
  reveal_unattended_denied: 'audit.reason.revealUnattended',
  reveal_unsupported: 'audit.reason.unsupported',
  category_unavailable: 'audit.reason.unsupported',
  unsupported_category: 'audit.reason.unsupported',
  unknown_tool: 'audit.reason.unsupported',
  outside_workplace_write_denied: 'audit.reason.outside',
  outside_workplace_write: 'audit.reason.outside',
  outside_workplace: 'audit.reason.outside',
  write_outside_workplace: 'audit.reason.outside',
  protected_path: 'audit.reason.protected',
  privilege_escalation_denied: 'audit.reason.privilege',
  privilege_escalation: 'audit.reason.privilege',
  domain_not_allowed: 'audit.reason.network',
  network_denied: 'audit.reason.network',
  local_network_denied: 'audit.reason.privateNetwork',
  private_network_only: 'audit.reason.privateNetwork',
  permission_never: 'audit.reason.permission',
  path_or_url_unresolved: 'audit.reason.path',
  changed: 'audit.reason.changed',
  search_disclosure_required: 'audit.reason.disclosure',
  approval_denied_or_expired: 'audit.reason.approval',
  approval_expired: 'audit.reason.approval',
  approval_user_denied: 'audit.reason.userDenied',
  approval_cancelled: 'audit.reason.stopped',
  stopped: 'audit.reason.stopped',
  stopping: 'audit.reason.stopped',
  tool_authorization_refused: 'audit.reason.unauthorized',
  not_authorized: 'audit.reason.unauthorized',
  invalid_input: 'audit.reason.input',
  tool_not_loaded: 'audit.reason.notLoaded',
  collaboration_unavailable: 'audit.reason.collaboration',
  stale: 'audit.reason.stale',
  paused: 'audit.reason.paused',
  limit: 'audit.reason.limit',
  queue_full: 'audit.reason.queue',
  journal_started: 'audit.reason.journalStarted',
  journal_retry: 'audit.reason.journalRetry',
  journal_redo: 'audit.reason.journalRedo',
  journal_done: 'audit.reason.journalDone',
  journal_failed: 'audit.reason.journalFailed',
  journal_replay_done: 'audit.reason.journalReplayDone',
  journal_replay_verified: 'audit.reason.journalReplayVerified',
  journal_replay_running: 'audit.reason.journalReplayRunning',
  journal_replay_unknown: 'audit.reason.journalReplayUnknown',
  journal_unknown: 'audit.reason.journalUnknown',
  journal_recovered: 'audit.reason.journalRecovered',
  sandbox_outside_remember_requested: 'audit.reason.directRunSaveRequested',
  sandbox_outside_remembered: 'audit.reason.directRunSaved',
  sandbox_outside_remember_not_saved: 'audit.reason.directRunNotSaved',
}

/** The text of a reason in the activity log, where it has one. */
export const auditReasonKey = (code: string): TextKey | undefined => (Object.hasOwn(keys, code) ? keys[code] : policyReasonKey(code))

export const isRefusalKind = (kind: AuditKind): boolean => kind === 'policy.denied' || kind === 'approval.resolved'

/** Why something happened or did not. */
export function auditReason({ reasonCode, reason = '', actor, status, decision }: AuditDetail, t: Translator, kind?: AuditKind): string {
  const key = auditReasonKey(reasonCode ?? reason)
  if (key) return t(key)
  const isAllowed = kind === 'approval.resolved' && (status === 'allowed' || decision === 'allow')
  if (isAllowed || !kind || !isRefusalKind(kind)) return t('audit.reason.unrecorded')
  return t(actor === 'user' ? 'audit.reason.userDenied' : 'audit.reason.notRun')
}
