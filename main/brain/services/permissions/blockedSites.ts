import { randomUUID } from 'node:crypto'

import type { ChatNotice } from '#contract/notices/notice.ts'
import { DomainSchema } from '#contract/permissions/network.ts'
import type { Permissions } from '#contract/permissions/settings.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { PermissionScope } from '#store/approvals/permissionsRepo.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { services as noticesOf } from '../notices/index.ts'
import { isListed } from './sites.ts'

type Warning = Extract<ChatNotice, { kind: 'agent_warning' }>
type Website = NonNullable<NonNullable<Warning['sandbox']>['website']>

const MAX_SITES = 200
/** How long a blocked step may be tried again from its notice. */
const RETRY_MS = 10 * 60_000

/** Tells that a site was out of reach, and offers to allow it where the list of sites is what forbids it. Once for each run. */
export function tellBlockedSite(brain: Brain, { id: runId, request }: Pick<RunContext, 'id' | 'request'>, toolCallId: string, host: string): void {
  const { bot, topicId, cause: { groupId } = {} } = request
  const known = brain.store.notices.list(topicId, { limit: 20 })
  if (known.some((notice) => notice.kind === 'agent_warning' && notice.runId === runId && notice.sandbox?.target === host)) return
  const { network } = brain.store.permissions.effective(groupId ? { groupId } : { botId: bot.id })
  const domain = isListed(host, network) ? undefined : DomainSchema.safeParse(host).data
  noticesOf(brain).tell({
    id: randomUUID(), conversationId: topicId, botId: bot.id, createdAt: new Date().toISOString(), kind: 'agent_warning', runId,
    text: `${host} could not be reached from here. / 此处无法访问 ${host}。`.slice(0, 300),
    sandbox: {
      toolCallId, kind: 'network', rule: 'network', target: host.slice(0, 256),
      ...(domain && { website: { domain, ...(groupId && { groupId }), retryUntil: new Date(Date.now() + RETRY_MS).toISOString() } }),
    },
  })
}

/** The site that a notice proposes, as it is stored. */
export function proposedSite(brain: Brain, noticeId: string): { notice: Warning; website: Website } {
  const notice = brain.store.notices.get(noticeId)
  const website = notice?.kind === 'agent_warning' ? notice.sandbox?.website : undefined
  if (notice?.kind !== 'agent_warning' || !website) return refuse('website_permission_unavailable')
  return { notice, website }
}

/** Whose list the site is added to; the notice has to belong to it still. */
export function scopeOf({ notice, website }: ReturnType<typeof proposedSite>, scope: 'bot' | 'group' | 'global'): PermissionScope {
  if (scope === 'global') return {}
  if (scope === 'bot' && website.groupId === undefined) return { botId: notice.botId }
  if (scope === 'group' && website.groupId !== undefined) return { groupId: website.groupId }
  return refuse('website_permission_scope_changed')
}

export function withSite({ domains }: Permissions['network'], domain: string): string[] {
  const changed = [...new Set([...domains, domain])]
  return changed.length > MAX_SITES ? refuse('website_permission_list_full') : changed
}

const refuse = (reason: string): never => {
  throw new RpcError(RpcErrorCodes.invalidParams, reason)
}
