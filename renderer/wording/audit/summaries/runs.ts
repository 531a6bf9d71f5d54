/*
 * Words the entries about commands, run retention, the tool journal, plans, automatic checks and
 * hooks. Each kind maps to a dictionary key, or to a function that receives the detail and the
 * translator and returns the finished sentence. Where only the reason code matters, byReason picks
 * the key and falls back to a general one; counts missing from the detail are told as 0. Two
 * lookup tables follow the main one and are read when a wording is called.
 */
import type { AuditDetail } from '#contract/audit/detail.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'
import { toolDisplayName } from '#contract/tools/names.ts'

import { auditOperation } from '../operation.ts'
import { byReason, orDash, type Wording, type Wordings } from './wording.ts'

/**
 * Here run_command is only a default: a toolName in the detail replaces it, so an entry for
 * another tool is described as that tool.
 */
const command: Wording = (detail, t) => auditOperation({ toolName: 'run_command', ...detail }, t)
/**
 * Tells the tool by its display name, or by a general word when the entry names none. The wording
 * for tool.journal.unknown calls this only if the code is not journal_recovered, since a recovery
 * is told by its number of entries.
 */
const journal = (key: TextKey) => ({ toolName }: AuditDetail, t: Translator): string =>
  t(key, { operation: toolName ? toolDisplayName(toolName, t) : t('audit.operation.generic') })
/**
 * Variables for byReason, which passes them to whichever key it picks. The bytes become text
 * grouped by the default locale, so 1234567 reads 1,234,567 in English, while count stays a
 * number.
 */
const logs = ({ entryCount: count = 0, bytes = 0 }: AuditDetail) => ({ count, bytes: bytes.toLocaleString() })

/**
 * Kept as const so that the keys remain literal types the translator accepts. An entry without a
 * restore value is told as dropped.
 */
const continuations = {
  resumed: 'runtime.auditContinuationResumed',
  discarded: 'runtime.auditContinuationDiscarded',
  kept: 'runtime.auditContinuationKept',
  dropped: 'runtime.auditContinuationDropped',
} as const

/** What became of runs, commands, plans and checks. */
export const runWords: Wordings = {
  'exec.started': command,
  'exec.finished': command,
  'exec.background.started': command,
  'exec.background.stopped': 'background.audit.stopped',
  'exec.promoted_to_background': 'background.promoted',
  'command.logs.prune': byReason({ command_log_retention_deleted: 'audit.commandLogs.deleted' }, 'audit.commandLogs.requested', logs),
  'run.retention.requested': ({ olderThanDays: days = 0 }, t) => t('audit.runRetention.requested', { days }),
  'run.retention.cleaned': ({ olderThanDays: days = 0, runCount: runs = 0 }, t) => t('audit.runRetention.cleaned', { days, runs }),
  'tool.journal.started': journal('audit.toolJournal.started'),
  'tool.journal.finished': journal('audit.toolJournal.finished'),
  'tool.journal.replay_blocked': journal('audit.toolJournal.replayBlocked'),
  'tool.journal.unknown': (detail, t) =>
    detail.reasonCode === 'journal_recovered' ? t('audit.toolJournal.recovered', { count: detail.entryCount ?? 0 }) : journal('audit.toolJournal.unknown')(detail, t),
  'run.interrupted': byReason({ user_stop_requested: 'audit.run.userStopRequested', shutdown_interrupted: 'audit.run.interruptedShutdown' }, 'audit.run.interruptedRestart'),
  'run.resumed': ({ trigger, reasonCode }, t) =>
    t(trigger ? 'audit.run.resumedBackground' : reasonCode === 'budget_raised' ? 'audit.run.resumedBudget' : 'audit.run.resumed'),
  'execution.changed': 'execution.auditMode',
  'execution.todo.changed': byReason({
    group_plan_limit_reached: 'group.plan.limit.auditReached',
    group_plan_limit_extend: 'group.plan.limit.auditExtend',
    group_plan_limit_solo: 'group.plan.limit.auditSolo',
    group_plan_limit_end: 'group.plan.limit.auditEnd',
  }, 'execution.auditTodo'),
  'execution.todo.paused': 'execution.auditPause',
  'execution.task.changed': 'execution.auditTask',
  'execution.continuation.limited': ({ used = 0 }, t) => t('execution.auditContinuationLimited', { used }),
  'execution.continuation.restored': ({ restore = 'dropped' }, t) => t(continuations[restore]),
  'runtime.drain_failed': 'runtime.auditDrainFailed',
  'runtime.commands_paused': byReason({
    cleanup_confirmed: 'runtime.auditCommandCleanupConfirmed',
    cleanup_unconfirmed: 'runtime.commandCleanupUnconfirmed',
    recovered: 'runtime.auditCommandsRecovered',
    stuck: 'runtime.auditCommandsStuck',
  }, 'runtime.auditCommandsPaused'),
  'runtime.force_release': byReason({ released: 'runtime.auditForceReleased', refused: 'runtime.auditForceRefused' }, 'runtime.auditForceRequested'),
  'autocheck.finished': ({ round: number = 0, command: line }, t) => t('autoCheck.audit.finished', { round: number, command: orDash(line) }),
  'autocheck.changed': ({ reasonCode = '' }, t) => {
    // No general key backs this lookup, unlike the one for hooks: a code without a row gets no
    // sentence from this table.
    const key = checks[reasonCode]
    return key ? t(key) : ''
  },
  'hook.finished': ({ reasonCode = '', command: line }, t) => t(line ? 'hooks.audit.formatted' : (notifications[reasonCode] ?? 'hooks.deliveryFailed')),
  'external_agent.prewarmed': 'audit.externalAgent.prewarmed',
}

/**
 * Saving a command and accepting a proposed one share a text, since both end with a saved command;
 * declining a proposal has its own. Calling the wording while this module still loads would throw,
 * as the constant is not yet set then.
 */
const checks: Readonly<Partial<Record<string, TextKey>>> = {
  autocheck_on: 'autoCheck.audit.on',
  autocheck_off: 'autoCheck.audit.off',
  autocheck_rounds: 'autoCheck.audit.rounds',
  command_saved: 'autoCheck.audit.saved',
  proposal_accepted: 'autoCheck.audit.saved',
  command_skipped: 'autoCheck.audit.skipped',
  command_forgotten: 'autoCheck.audit.forgotten',
  proposal_declined: 'autoCheck.audit.declined',
}
/**
 * Reached only for hooks without a command, because a command line in the detail selects
 * hooks.formatted before the code is read. A code that is not listed here is told as a failed
 * delivery.
 */
const notifications: Readonly<Partial<Record<string, TextKey>>> = {
  notification_requested: 'hooks.requested',
  notification_shown: 'hooks.shown',
  notification_foreground: 'hooks.foreground',
  notification_unsupported: 'hooks.unsupported',
}
