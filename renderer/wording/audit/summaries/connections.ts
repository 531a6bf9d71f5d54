/*
 * Supplies the sentences for audit entries about connectors, sign-ins, credentials, secrets and
 * remote devices. auditSummary merges this table with those of its sibling modules and looks a
 * wording up by the entry's kind. Plain keys are translated as they are, while functions choose a
 * sentence from the target, the reason code or the names in the detail.
 */
import type { AuditDetail } from '#contract/audit/detail.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { auditAuth } from '../providers.ts'
import { safeAuditText } from '../safeText.ts'
import { unlessStored, type Wordings } from './wording.ts'

const drafts: Readonly<Partial<Record<string, TextKey>>> = {
  draft_duplicate: 'draft.duplicateSkipped',
  draft_created: 'draft.status.pending',
  draft_sending: 'draft.status.sending',
  draft_sent: 'draft.status.sent',
  draft_discarded: 'draft.status.discarded',
  draft_cancelled: 'draft.status.discarded',
  draft_unknown: 'draft.status.unknown',
  draft_failed: 'draft.status.failed',
}

function called({ reasonCode = '', toolName }: AuditDetail, t: Translator): string {
  // Drafts are settled before the tool is looked at, so their sentence tells the draft's state and
  // not the tool; a draft_ code without a row gets the general draft text.
  if (reasonCode.startsWith('draft_')) return t(drafts[reasonCode] ?? 'audit.connector.draft')
  // Cleaning can leave nothing of a name made only of blanks, so the cleaned text is what decides
  // between the two sentences.
  const tool = safeAuditText(toolName)
  return tool ? t('audit.connector.called', { tool }) : t('audit.connector.read')
}

/**
 * Builds one wording for each direction of remote traffic; the pairing and resume cases below are
 * the same for both.
 */
const other = (action: 'activity.phone.action' | 'activity.remote.action', refusal: TextKey) => ({ target, reasonCode = '' }: AuditDetail, t: Translator): string => {
  const isRefused = reasonCode === 'refused' || reasonCode === 'failed'
  if (target === 'devices.runnerPair') return t(isRefused ? 'activity.runner.refused' : 'activity.runner.paired')
  // Only failed asks for a reload here; a refused resume goes on to the refusal text.
  if (target === 'events.resume' && reasonCode === 'failed') return t('activity.phone.resumeReload')
  return t(isRefused ? refusal : action, { action: t('activity.phone.other') })
}

/** Apps, accounts, secrets and other devices. */
export const connectionWords: Wordings = {
  'connector.called': called,
  'connector.changed': unlessStored('connectors.audit.changed'),
  'plugin.changed': unlessStored('connectors.audit.plugin'),
  'provider.imported': 'audit.providerImport.applied',
  'oauth.changed': (detail, t) => auditAuth(detail, t),
  'credential.saved': 'credentials.audit.saved',
  'credential.updated': 'credentials.audit.updated',
  'credential.deleted': 'credentials.audit.deleted',
  'credential.revealed': 'credentials.audit.revealed',
  'credential.filled': 'credentials.audit.filled',
  'secret.changed': ({ secretNames = [] }, t) => (secretNames.length > 0 ? t('secrets.audit', { names: secretNames.join(', ') }) : ''),
  'remote.request': other('activity.phone.action', 'activity.phone.refused'),
  'remote.changed': other('activity.remote.action', 'activity.remote.refused'),
}
