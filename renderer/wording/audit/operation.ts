import type { AuditDetail } from '#contract/audit/detail.ts'
import { hasText } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'
import { toolNameKey } from '#contract/tools/names.ts'

import { safeAuditText } from './safeText.ts'

const MAX_PROGRAMS = 3
const WEB_TOOLS: ReadonlySet<string | undefined> = new Set(['web', 'web_fetch', 'image_generation'])

/** The end of a path, which is what people know it by. */
export const leafOf = (path = ''): string => safeAuditText(path.replace(/[/\\]+$/, '').split(/[/\\]/).at(-1))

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
  const changes = changesOperation(detail, t)
  return changes ?? [operationName(detail, t), auditTarget(detail)].filter(Boolean).join(' ')
}

function operationName({ toolName, category }: AuditDetail, t: Translator): string {
  // Most categories have the name of the tool that they are about.
  const tool = toolNameKey(toolName ?? category ?? '')
  if (tool !== 'tool.unknown') return t(tool)
  if (category === 'send_out') return t('audit.operation.send')
  const permission = `permissions.category.${category ?? ''}`
  return t(hasText(permission) ? permission : 'audit.operation.generic')
}

/** What the person did to the changes in a folder. */
function changesOperation({ toolName, fileCount, target, path }: AuditDetail, t: Translator): string | undefined {
  switch (toolName) {
    case 'changes.commit': {
      const count = fileCount ?? Number(/^(\d+) files$/.exec(target ?? '')?.[1])
      return Number.isInteger(count) ? t('audit.operation.changesCommitFiles', { count }) : t('audit.operation.changesCommit')
    }
    case 'changes.discard':
      return [t('audit.operation.changesDiscard'), leafOf(path)].filter(Boolean).join(' ')
    case 'changes.refWrite':
      return t('audit.operation.changesRef')
    case 'changes.sync':
      return t('audit.operation.changesSync')
    default:
      return undefined
  }
}
