import type { AuditDetail } from '#contract/audit/detail.ts'
import { hasText } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'
import { toolNameKey } from '#contract/tools/names.ts'

import { policyCodeText } from '../policy.ts'
import { safeAuditText } from './safeText.ts'

const MAX_PROGRAMS = 3
const WEB_TOOLS: ReadonlySet<string | undefined> = new Set(['web', 'web_fetch', 'image_generation'])

/** The end of a path, which is what people know it by. */
const leafOf = (path = ''): string => safeAuditText(path.replace(/[/\\]+$/, '').split(/[/\\]/).at(-1))

/** What an action was about: its programs, site or file, and never the whole command, address or path. */
export function auditTarget({ toolName, category, programs, target, path, domain, url }: AuditDetail): string {
  const tool = toolName ?? category
  if (tool === 'run_command' || programs) {
    const names = (programs ?? target?.split(',') ?? []).slice(0, MAX_PROGRAMS).map(leafOf)
    return names.filter((name) => /^[\p{L}\p{N}_.+-]+$/u.test(name)).join(', ')
  }
  if (WEB_TOOLS.has(tool) || domain || url) {
    const site = target ?? domain ?? url ?? ''
    const address = URL.parse(site.includes('://') ? site : `https://${site}`)
    return address && /^https?:$/.test(address.protocol) ? safeAuditText(address.hostname) : ''
  }
  return leafOf(target) || leafOf(path)
}

/** What was done, with what it was done to. */
export function auditOperation(detail: AuditDetail, t: Translator): string {
  const { toolName, category = '' } = detail
  // Most categories have the name of the tool that they are about.
  const tool = toolNameKey(toolName ?? category)
  const permission = `permissions.category.${category}`
  const label = t(tool !== 'tool.unknown' ? tool : hasText(permission) ? permission : 'audit.operation.generic')
  return [label, auditTarget(detail)].filter(Boolean).join(' ')
}

/** Why something did not happen. */
export function auditReason({ reasonCode, reason = '', actor, status, decision }: AuditDetail, t: Translator): string {
  const known = policyCodeText(reasonCode ?? reason, t)
  if (known) return known
  if (status === 'allowed' || decision === 'allow') return t('audit.reason.unrecorded')
  return t(actor === 'user' ? 'audit.reason.userDenied' : 'audit.reason.notRun')
}

export const auditProvider = ({ providerName, providerId }: AuditDetail, t: Translator): string =>
  safeAuditText(providerName ?? providerId) || t('audit.provider.unknown')
