import type { AuditDetail } from '#contract/audit/detail.ts'
import type { AuditEntry } from '#contract/audit/entry.ts'
import type { AuditKind } from '#contract/audit/kind.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'
import { toolDisplayName } from '#contract/tools/names.ts'

import { auditOperation, auditProvider } from './operation.ts'
import { safeAuditText } from './safeText.ts'

type Wording = TextKey | ((detail: AuditDetail, t: Translator) => string)

/** What an entry says happened. A kind without words of its own shows those that it was stored with. */
export function auditSummary({ kind, detail, summary }: Pick<AuditEntry, 'kind' | 'detail' | 'summary'>, t: Translator): string {
  const wording = wordings[kind]
  const own = typeof wording === 'function' ? wording(detail, t) : wording && t(wording)
  return own || safeAuditText(summary) || auditOperation(detail, t)
}

const operation = (toolName?: string) => (detail: AuditDetail, t: Translator): string => auditOperation(toolName ? { ...detail, toolName } : detail, t)
const command = (detail: AuditDetail, t: Translator): string => auditOperation({ toolName: 'run_command', ...detail }, t)
const request = (detail: AuditDetail, t: Translator): string => t('audit.describe.approval', { operation: auditOperation(detail, t) })
const permission = (detail: AuditDetail, t: Translator): string => t('audit.describe.permission', { operation: auditOperation(detail, t) })
const journal = (key: TextKey) => ({ toolName }: AuditDetail, t: Translator): string =>
  t(key, { operation: toolName ? toolDisplayName(toolName, t) : t('audit.operation.generic') })
const folder = (key: TextKey) => ({ target, path }: AuditDetail, t: Translator): string =>
  t(key, { name: safeAuditText(target), folder: safeAuditText(path) })

const interruptions: Readonly<Partial<Record<string, TextKey>>> = {
  user_stop_requested: 'audit.run.userStopRequested',
  shutdown_interrupted: 'audit.run.interruptedShutdown',
}
const signIns: Readonly<Partial<Record<string, TextKey>>> = {
  'oauth.connected': 'audit.auth.connected',
  'oauth.disconnected': 'audit.auth.disconnected',
  'oauth.failed': 'audit.auth.failed',
  'oauth.reauth_required': 'audit.auth.reauth',
}

const continuations = {
  resumed: 'runtime.auditContinuationResumed',
  discarded: 'runtime.auditContinuationDiscarded',
  kept: 'runtime.auditContinuationKept',
  dropped: 'runtime.auditContinuationDropped',
} as const
const autoChecks: Readonly<Partial<Record<string, TextKey>>> = {
  autocheck_on: 'autoCheck.audit.on',
  autocheck_off: 'autoCheck.audit.off',
  autocheck_rounds: 'autoCheck.audit.rounds',
  command_saved: 'autoCheck.audit.saved',
  proposal_accepted: 'autoCheck.audit.saved',
  command_skipped: 'autoCheck.audit.skipped',
  command_forgotten: 'autoCheck.audit.forgotten',
  proposal_declined: 'autoCheck.audit.declined',
}
const image = (key: TextKey) => (detail: AuditDetail, t: Translator): string =>
  t(key, { provider: auditProvider(detail, t), model: safeAuditText(detail.modelId) || t('media.audit.unknownModel') })

const wordings: Readonly<Partial<Record<AuditKind, Wording>>> = {
  'approval.requested': request,
  'approval.resolved': request,
  'approval.paused': 'audit.summary.approval.paused',
  'policy.denied': (detail, t) => t('audit.describe.blocked', { operation: auditOperation(detail, t) }),
  'grant.created': permission,
  'grant.revoked': permission,
  'permissions.changed': 'audit.permissions.updated',
  'yolo.changed': ({ decision }, t) => t(decision === 'allow' ? 'yolo.audit.on' : 'yolo.audit.off'),
  'exec.started': command,
  'exec.finished': command,
  'exec.background.started': command,
  'exec.background.stopped': 'background.audit.stopped',
  'exec.promoted_to_background': 'background.promoted',
  'file.read': operation('read_file'),
  'file.written': (detail, t) => auditOperation({ toolName: 'write_file', ...detail }, t),
  'file.sent': operation('send_file'),
  'file.revealed': operation('reveal_in_folder'),
  'web.fetched': ({ domain, ...detail }, t) => auditOperation({ ...detail, toolName: 'web_fetch', target: domain, domain }, t),
  'search.sent': (detail, t) => t('audit.describe.search', { provider: auditProvider(detail, t) }),
  'messages.read': ({ messageCount: messages = 0, conversationCount: conversations = 0 }, t) => t('audit.messages.read', { messages, conversations }),
  'tool.journal.started': journal('audit.toolJournal.started'),
  'tool.journal.finished': journal('audit.toolJournal.finished'),
  'tool.journal.replay_blocked': journal('audit.toolJournal.replayBlocked'),
  'tool.journal.unknown': (detail, t) =>
    detail.reasonCode === 'journal_recovered' ? t('audit.toolJournal.recovered', { count: detail.entryCount ?? 0 }) : journal('audit.toolJournal.unknown')(detail, t),
  'run.interrupted': ({ reasonCode = '' }, t) => t(interruptions[reasonCode] ?? 'audit.run.interruptedRestart'),
  'run.resumed': ({ trigger, reasonCode }, t) =>
    t(trigger ? 'audit.run.resumedBackground' : reasonCode === 'budget_raised' ? 'audit.run.resumedBudget' : 'audit.run.resumed'),
  'run.retention.requested': ({ olderThanDays: days = 0 }, t) => t('audit.runRetention.requested', { days }),
  'run.retention.cleaned': ({ olderThanDays: days = 0, runCount: runs = 0 }, t) => t('audit.runRetention.cleaned', { days, runs }),
  'execution.changed': 'execution.auditMode',
  'execution.todo.changed': 'execution.auditTodo',
  'execution.todo.paused': 'execution.auditPause',
  'execution.task.changed': 'execution.auditTask',
  'execution.continuation.limited': ({ used = 0 }, t) => t('execution.auditContinuationLimited', { used }),
  'execution.continuation.restored': ({ restore = 'dropped' }, t) => t(continuations[restore]),
  'personal_todo.changed': 'personalTodos.audit',
  'autocheck.finished': ({ round = 0, command: line }, t) => t('autoCheck.audit.finished', { round, command: safeAuditText(line) || '—' }),
  'autocheck.changed': ({ reasonCode = '' }, t) => {
    const key = autoChecks[reasonCode]
    return key ? t(key) : ''
  },
  'hook.finished': 'hooks.audit.formatted',
  'image.started': image('media.audit.started'),
  'image.finished': image('media.audit.finished'),
  'credential.saved': 'credentials.audit.saved',
  'credential.updated': 'credentials.audit.updated',
  'credential.deleted': 'credentials.audit.deleted',
  'credential.revealed': 'credentials.audit.revealed',
  'credential.filled': 'credentials.audit.filled',
  'secret.changed': ({ secretNames = [] }, t) => (secretNames.length > 0 ? t('secrets.audit', { names: secretNames.join(', ') }) : ''),
  'team.created': 'builtin.audit.created',
  'team.exported': 'builtin.audit.exported',
  'builtin.updated': ({ reasonCode }, t) => t(reasonCode === 'kept' ? 'builtin.audit.kept' : 'builtin.audit.updated'),
  'topic.archived': 'topic.auditArchived',
  'topic.restored': 'topic.auditRestored',
  'topic.folder.added': folder('audit.topicFolderAdded'),
  'topic.folder.removed': folder('audit.topicFolderRemoved'),
  'topic.folder.moved': folder('audit.topicFolderMoved'),
  'topic.folder.move_declined': folder('audit.topicFolderMoveDeclined'),
  'outputs.migrated': ({ movedCount: moved = 0, skippedCount: skipped = 0 }, t) => t('audit.outputsMigrated', { moved, skipped }),
  'provider.imported': 'audit.providerImport.applied',
  'oauth.changed': (detail, t) => t(signIns[detail.authEvent ?? ''] ?? 'audit.auth.generic', { provider: auditProvider(detail, t) }),
}
