/*
 * Words the entries about work passed between Bots, group topics, workflows, teams, skills and
 * memory. The table leads each kind to a key, a byReason choice or a function. Handing work over
 * and finishing it take the most deciding, so queued and ended do that below, both cleaning the
 * names first and then going from the least known to the most specific sentence. Being function
 * declarations, they are hoisted and can be named in the table above them.
 */
import type { AuditDetail } from '#contract/audit/detail.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { safeAuditText } from '../safeText.ts'
import { byReason, orDash, unlessStored, type Wording, type Wordings } from './wording.ts'

/**
 * Variables for byReason; a missing name becomes a dash, so the sentence has no gap.
 */
const target = ({ target: name }: AuditDetail) => ({ target: orDash(name) })
/**
 * Shared by topics and group tasks. Only the code clear means that the override was removed; with
 * other codes, or none, the entry is told as setting modelId.
 */
const model: Wording = ({ reasonCode, modelId }, t) =>
  reasonCode === 'clear' ? t('audit.summary.modelOverride.clear') : t('audit.summary.modelOverride.set', { model: safeAuditText(modelId) })

/** What Bots gave each other to do, and how they, their topics and their skills changed. */
export const teamWords: Wordings = {
  'collaboration.queued': queued,
  'collaboration.completed': ended,
  'collaboration.cancelled': (detail, t) => ended({ ...detail, collaborationAction: 'cancel' }, t),
  'group.task.quiet': 'audit.summary.group.task.quiet',
  'group.topic.created': unlessStored('group.auditTopic.created'),
  'group.topic.switched': unlessStored('group.auditTopic.switched'),
  'group.topic.renamed': unlessStored('group.auditTopic.renamed'),
  'group.topic.archived': unlessStored('group.auditTopic.archived'),
  'group.topic.restored': unlessStored('group.auditTopic.restored'),
  'group.workflow.started': 'audit.workflow.started',
  'group.workflow.migrated': 'audit.workflow.migrated',
  'group.workflow.recovered': 'audit.workflow.recovered',
  'group.workflow.step_dispatched': 'audit.workflow.dispatched',
  'group.workflow.step_passed': 'audit.workflow.passed',
  'group.workflow.step_failed': 'audit.workflow.failed',
  'group.workflow.step_blocked': 'audit.workflow.blocked',
  'group.workflow.step_merged': 'audit.workflow.merged',
  'group.workflow.disposition': byReason({ plan_manual_review: 'audit.workflow.review' }, 'audit.workflow.disposition'),
  'group.workflow.completed': 'audit.workflow.completed',
  'messages.read': ({ messageCount: messages = 0, conversationCount: conversations = 0 }, t) => t('audit.messages.read', { messages, conversations }),
  'topic.archived': 'topic.auditArchived',
  'topic.restored': 'topic.auditRestored',
  'topic.model_override': model,
  'group.task.model_override': model,
  'personal_todo.changed': 'personalTodos.audit',
  'bot.updated': byReason({ builtin_thinking_low: 'builtin.audit.thinkingLow' }, 'audit.bot.updated'),
  'builtin.catalog': byReason({ catalog_installed: 'builtin.audit.catalogInstalled' }, 'builtin.audit.catalogChecked', target),
  'builtin.updated': byReason({
    kept: 'builtin.audit.kept',
    partial: 'builtin.audit.partial',
    permission: 'builtin.audit.permission',
  }, 'builtin.audit.adopted'),
  'team.exported': 'builtin.audit.exported',
  'team.created': byReason({
    role: 'builtin.audit.created.role',
    template: 'builtin.audit.created.template',
    profession: 'builtin.audit.created.profession',
  }, 'builtin.audit.created.import'),
  'skill.downloaded': ({ skillDownload }, t) => t('skills.audit.downloaded', { host: orDash(skillDownload?.host) }),
  'skill.changed': (detail, t) => {
    const { reasonCode = '', fileCount: files, scriptCount: scripts = 0 } = detail
    // Compares with undefined so that a count of 0 files still gets the package sentence. An
    // import without a file count goes on to the imported row of skills, and missing scripts count
    // as 0.
    if (reasonCode === 'imported' && files !== undefined) return t('skills.audit.importedPackage', { files, scripts })
    return t(skills[reasonCode] ?? 'skills.audit.updated')
  },
  'memory.changed': ({ reasonCode = '' }, t, stored) => safeAuditText(stored) || t(memories[reasonCode] ?? 'memory.audit.updated'),
  'vesk.managed': 'audit.vesk.managed',
  'vesk.dispatched': ({ target: name, taskTitle }, t) => t('audit.vesk.dispatched', { target: orDash(name), title: orDash(taskTitle) }),
  'vesk.dispatch_model': ({ dispatchModelSwitch: change, providerId, modelId }, t) =>
    change
      ? t('dispatch.modelSwitch', { ...change, reason: t('dispatch.modelReason.other') })
      : t('audit.vesk.dispatch_model', { model: [providerId, modelId].map((part) => safeAuditText(part)).filter(Boolean).join('/') }),
  'vesk.settings_changed': 'audit.vesk.settings_changed',
  'vesk.health_checked': ({ veskHealth }, t) => t('audit.vesk.health_checked', { count: veskHealth?.total ?? 0 }),
  'vesk.repaired': ({ veskRepair }, t) => t(veskRepair?.outcome === 'state_changed' ? 'audit.vesk.repair_refused' : 'audit.vesk.repaired'),
}

/**
 * Defined after the table that uses it, as is memories; both are read only once a wording is
 * called.
 */
const skills: Readonly<Partial<Record<string, TextKey>>> = {
  created: 'skills.audit.created',
  removed: 'skills.audit.removed',
  enabled: 'skills.audit.enabled',
  disabled: 'skills.audit.disabled',
  imported: 'skills.audit.imported',
}
/**
 * A fallback for memory entries: stored words that survive cleaning come first, and a code without
 * a row is told as updated.
 */
const memories: Readonly<Partial<Record<string, TextKey>>> = {
  memory_added: 'memory.audit.added',
  memory_removed: 'memory.audit.removed',
  memory_cleared: 'memory.audit.cleared',
  memory_proposed: 'memory.audit.proposed',
  memory_resolved: 'memory.audit.resolved',
}

/**
 * The name may come from the entry itself or from auditSummary, which adds the caller's botName
 * beneath the detail, so a name in the detail wins.
 */
const actorOf = ({ botName }: AuditDetail, t: Translator): string => safeAuditText(botName) || t('audit.actor.bot')

/** Bots that are woken as others finish are bookkeeping. */
export const isInternalWake = ({ collaborationAction, taskId, childRunId, toolCallId }: AuditDetail): boolean =>
  collaborationAction === 'completion_wake' || (!collaborationAction && taskId !== undefined && childRunId !== undefined && toolCallId === undefined)

function queued(detail: AuditDetail, t: Translator): string {
  const title = safeAuditText(detail.taskTitle)
  const targetBot = safeAuditText(detail.targetBotName)
  // Wakes are sorted out before the action is read, because an older shape has no action at all:
  // taskId and childRunId without a toolCallId already count as one. The wake sentence needs both
  // title and target; with either missing the internal text is used.
  if (detail.internal || isInternalWake(detail)) return title && targetBot ? t('audit.describe.wake', { title, targetBot }) : t('audit.describe.internal')
  const actor = actorOf(detail, t)
  const task = title || t('audit.task.unknown')
  // Each sentence below names the Bot that is addressed, so without one only the general text
  // fits, whatever the action is.
  if (!targetBot) return t('audit.describe.collaboration')
  switch (detail.collaborationAction) {
    case 'assign':
      return t('audit.describe.assign', { actor, targetBot, title: task })
    case 'return':
      return t('audit.describe.return', { actor, targetBot, title: task })
    case 'ask':
      // A question can do without a topic, so the title itself is tested here and the topic part
      // stays empty without one. Assign and return need something to name and use the unknown-task
      // text instead.
      return t('audit.describe.ask', { actor, targetBot, topic: title && t('audit.describe.topic', { title }) })
    default:
      return t('audit.describe.collaboration')
  }
}

function ended(detail: AuditDetail, t: Translator): string {
  const title = safeAuditText(detail.taskTitle)
  // The entry for collaboration.cancelled sets this action over the detail's own before calling,
  // which is how one function serves both endings.
  const isCancelled = detail.collaborationAction === 'cancel'
  // Checked before the actor, as the sentences for user, system and Bot all need a title; an
  // untitled task is therefore told without saying who ended it.
  if (!title) return t(isCancelled ? 'audit.describe.cancelGeneric' : 'audit.describe.completeGeneric')
  if (detail.actor === 'user') return t(isCancelled ? 'audit.describe.userCancel' : 'audit.describe.userComplete', { title })
  if (detail.actor === 'system') return t(isCancelled ? 'audit.describe.systemCancel' : 'audit.describe.systemComplete', { title })
  const actor = actorOf(detail, t)
  if (isCancelled) return t('audit.describe.cancel', { actor, title })
  // The coordinator's role changes only the sentence for completion; a cancellation by the same
  // Bot has already returned with the common one.
  return t(detail.botRole === 'coordinator' ? 'audit.describe.coordinatorComplete' : 'audit.describe.complete', { actor, title })
}
