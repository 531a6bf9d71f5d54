import type { AuditDetail } from '#contract/audit/detail.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { safeAuditText } from './safeText.ts'

const names: ReadonlyMap<string | undefined, string> = new Map([
  ['anthropic', 'Claude Pro/Max'],
  ['openai-codex', 'ChatGPT'],
  ['openai-chatgpt', 'ChatGPT'],
  ['chatgpt-codex', 'ChatGPT (Codex)'],
  ['github-copilot', 'GitHub Copilot'],
  ['brave', 'Brave'],
  ['tavily', 'Tavily'],
  ['searxng', 'SearXNG'],
])

export const auditProvider = ({ providerName, providerId }: AuditDetail, t: Translator): string =>
  safeAuditText(providerName ?? names.get(providerId)) || t('audit.provider.unknown')

const signIns: Readonly<Partial<Record<string, TextKey>>> = {
  'oauth.connected': 'audit.auth.connected',
  'oauth.disconnected': 'audit.auth.disconnected',
  'oauth.subscriptions_removed': 'errors.subscription_unsupported',
  'oauth.subscription_removed': 'errors.claude_subscription_unsupported',
  'oauth.chatgpt_migrated': 'errors.chatgpt_reconnect_required',
  'oauth.failed': 'audit.auth.failed',
  'oauth.reauth_required': 'audit.auth.reauth',
  'oauth.risk_acknowledged': 'audit.auth.risk',
  'oauth.risk_acknowledged_models_may_be_enabled': 'audit.auth.copilotRisk',
}

/** How a sign-in to a provider changed. */
export const auditAuth = (detail: AuditDetail, t: Translator): string =>
  t(signIns[detail.authEvent ?? ''] ?? 'audit.auth.generic', { provider: auditProvider(detail, t) })
