import type { AuditEntry } from '#contract/audit/entry.ts'
import { hasText, type TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { formatDuration, grouped } from '../amounts.ts'
import { auditImageModel, auditImageProvider, auditImageReason } from './images.ts'
import { auditOperation, auditTarget, leafOf } from './operation.ts'
import { auditAuth, auditProvider } from './providers.ts'
import { auditReason, auditReasonKey, isRefusalKind } from './reason.ts'
import { auditResult } from './result.ts'
import { isRoutineEntry, routineReason } from './routines.ts'
import { safeAuditText } from './safeText.ts'
import { isCheckpoint, isEvidence } from './summary.ts'

export interface AuditFact {
  label: string
  value: string
}

type Entry = Pick<AuditEntry, 'kind' | 'detail'>
type Rows = readonly (readonly [label: TextKey, value: string | false | undefined])[]

/** What is known of an entry beyond its one line; the name is that of its Bot. */
export const auditFacts = (entry: Entry, name: string, t: Translator): AuditFact[] =>
  rowsOf(entry, name, t).flatMap(([label, value]) => (value ? [{ label: t(label), value: safeAuditText(value) }] : []))

function rowsOf(entry: Entry, name: string, t: Translator): Rows {
  const { kind, detail } = entry
  if (isCheckpoint(entry)) {
    return [
      ['audit.detail.operator', t('audit.actor.automatic')],
      ['audit.detail.operation', t('audit.checkpoint.automatic')],
      ['audit.checkpoint.result', auditResult(entry, t).text],
    ]
  }
  if (isEvidence(entry)) return [['audit.detail.operation', t('audit.result.recorded')]]
  if (kind === 'messages.read') {
    return [['audit.detail.target', detail.target], ['audit.messages.count', `${detail.messageCount ?? 0} / ${detail.conversationCount ?? 0}`]]
  }
  if (kind === 'image.started' || kind === 'image.finished') return imageRows(entry, t)
  return otherRows(entry, name, t)
}

function imageRows({ kind, detail }: Entry, t: Translator): Rows {
  const { imageMode, imageCount, durationMs, reasonCode, reason } = detail
  return [
    ['workspace.provider', auditImageProvider(detail, t)],
    ['media.model', auditImageModel(detail, t)],
    ['media.mode', imageMode && t(`media.mode.${imageMode}`)],
    [kind === 'image.started' ? 'media.audit.references' : 'media.audit.outputs', imageCount !== undefined && `${imageCount}`],
    ['activity.duration', durationMs !== undefined && formatDuration(durationMs, t)],
    ['activity.rule', (reasonCode ?? reason) !== undefined && auditImageReason(detail, t)],
  ]
}

function otherRows(entry: Entry, name: string, t: Translator): Rows {
  const { kind, detail } = entry
  const { toolName, category, botRole, effectClass, attempt, entryCount, providerId, providerName, risk, remember, bytes, exitCode, durationMs, actor } = detail
  const permission = `permissions.category.${category ?? ''}`
  const isLocalPage = toolName === 'browser_open' && detail.fileExtension !== undefined
  const isJournal = kind.startsWith('tool.journal.')
  return [
    ['audit.detail.operator', actor ? t(`audit.actor.${actor}`) : (detail.botName ?? name)],
    ['remote.audit.device', detail.deviceId],
    ['audit.detail.operation', (toolName ?? category) !== undefined && auditOperation({ ...detail, target: '', path: '', domain: '', url: '', programs: [] }, t)],
    ['audit.detail.target', isLocalPage ? detail.path : auditTarget(detail)],
    ['audit.detail.task', detail.taskTitle],
    ['audit.detail.taskSummary', detail.taskSummary],
    ['audit.detail.targetBot', detail.targetBotName],
    ['audit.detail.role', botRole && t(`audit.role.${botRole}`)],
    ['audit.toolJournal.effectClass', isJournal && effectClass && t(`audit.toolJournal.effect.${effectClass}`)],
    ['audit.toolJournal.attempt', isJournal && attempt !== undefined && `${attempt}`],
    ['audit.toolJournal.entryCount', isJournal && entryCount !== undefined && `${entryCount}`],
    ['activity.folder', leafOf(detail.cwd)],
    reasonRow(entry, t),
    ['workspace.provider', (providerId ?? providerName) !== undefined && auditProvider(detail, t)],
    ['activity.authEvent', detail.authEvent && auditAuth(detail, t)],
    ['audit.kind', hasText(permission) && t(permission)],
    ['activity.risk', risk && t(`activity.risk.${risk}`)],
    ['activity.remember', remember !== undefined && t(remember ? 'activity.yes' : 'activity.no')],
    ['activity.bytes', bytes !== undefined && grouped(bytes)],
    ['audit.detail.exit', typeof exitCode === 'number' && `${exitCode}`],
    ['activity.duration', durationMs !== undefined && formatDuration(durationMs, t)],
  ]
}

/** A refusal has a reason; whatever else ended somehow is explained by a note, where there is one. */
function reasonRow(entry: Entry, t: Translator): Rows[number] {
  const { kind, detail } = entry
  const code = detail.reasonCode ?? detail.reason
  if (code === undefined || kind === 'skill.changed') return ['audit.detail.note', undefined]
  if (isRoutineEntry(entry)) {
    const key = routineReason(entry.kind, detail)
    return ['activity.rule', key && t(key)]
  }
  if (isRefusalKind(kind) && code !== 'sandbox_outside_remember_requested') return ['activity.rule', auditReason(detail, t, kind)]
  const key = auditReasonKey(code)
  return ['audit.detail.note', key && t(key)]
}
