import type { AuditEntry } from '#contract/audit/entry.ts'
import type { Translator } from '#contract/text/translator.ts'

import { auditOperation } from './operation.ts'
import { isRoutineEntry, routineSummary } from './routines.ts'
import { safeAuditText } from './safeText.ts'
import { connectionWords } from './summaries/connections.ts'
import { decisionWords } from './summaries/decisions.ts'
import { fileWords } from './summaries/files.ts'
import { runWords } from './summaries/runs.ts'
import { teamWords } from './summaries/teams.ts'
import type { Wordings } from './summaries/wording.ts'

const wordings: Wordings = { ...runWords, ...fileWords, ...decisionWords, ...connectionWords, ...teamWords }

/** The files of a folder as they were before a change. */
export const isCheckpoint = ({ kind, detail }: Pick<AuditEntry, 'kind' | 'detail'>): boolean =>
  kind === 'file.checkpoint' || (kind === 'exec.finished' && detail.toolName === 'managed.checkpoint_create')

/** What the Bot noted about its own work. */
export const isEvidence = ({ kind, detail }: Pick<AuditEntry, 'kind' | 'detail'>): boolean =>
  kind === 'delivery.evidence' || (kind === 'exec.finished' && detail.toolName === 'delivery_evidence')

/** What an entry says happened, with the name of its Bot. A kind without words of its own shows those that it was stored with. */
export function auditSummary(entry: Pick<AuditEntry, 'kind' | 'detail' | 'summary'>, t: Translator, botName = ''): string {
  const { kind, detail, summary } = entry
  if (isCheckpoint(entry)) return t('audit.checkpoint.automatic')
  if (isEvidence(entry)) return t('audit.result.recorded')
  if (isRoutineEntry(entry)) return t(routineSummary(entry))
  const wording = wordings[kind]
  const own = typeof wording === 'function' ? wording(botName ? { botName, ...detail } : detail, t, summary) : wording && t(wording)
  return own || safeAuditText(summary) || auditOperation(detail, t)
}
