import type { AuditEntry } from '#contract/audit/entry.ts'
import { hasText, type TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { formatDuration, grouped } from '../amounts.ts'
import { auditOperation, auditProvider, auditReason, auditTarget } from './operation.ts'
import { safeAuditText } from './safeText.ts'

export interface AuditFact {
  label: string
  value: string
}

/** What is known of an entry beyond its one line; the name is that of its Bot. */
export function auditFacts({ kind, detail }: Pick<AuditEntry, 'kind' | 'detail'>, name: string, t: Translator): AuditFact[] {
  const { toolName, category, cwd, taskTitle, targetBotName, providerId, providerName, risk, remember, bytes, exitCode, durationMs, reasonCode, reason, actor } = detail
  const permission = `permissions.category.${category ?? ''}`
  const isRefusal = kind === 'policy.denied' || kind === 'approval.resolved'
  const rows: readonly (readonly [TextKey, string | false | undefined])[] = [
    ['audit.detail.operator', actor ? t(`audit.actor.${actor}`) : (detail.botName ?? name)],
    ['audit.detail.operation', (toolName ?? category) !== undefined && auditOperation({ ...detail, target: '', path: '', domain: '', url: '', programs: [] }, t)],
    ['audit.detail.target', auditTarget(detail)],
    ['audit.detail.task', taskTitle],
    ['audit.detail.targetBot', targetBotName],
    ['activity.folder', cwd?.split(/[/\\]/).findLast(Boolean)],
    ['activity.rule', isRefusal && (reasonCode ?? reason) !== undefined && auditReason(detail, t)],
    ['workspace.provider', (providerId ?? providerName) !== undefined && auditProvider(detail, t)],
    ['audit.kind', hasText(permission) && t(permission)],
    ['activity.risk', risk && t(`activity.risk.${risk}`)],
    ['activity.remember', remember !== undefined && t(remember ? 'activity.yes' : 'activity.no')],
    ['activity.bytes', bytes !== undefined && grouped(bytes)],
    ['audit.detail.exit', typeof exitCode === 'number' && `${exitCode}`],
    ['activity.duration', durationMs !== undefined && formatDuration(durationMs, t)],
  ]
  return rows.flatMap(([label, value]) => (value ? [{ label: t(label), value: safeAuditText(value) }] : []))
}
