import type { Approval } from '#contract/approvals/approval.ts'
import { cutText } from '#contract/common/text.ts'
import type { DraftMetadata } from '#contract/drafts/draft.ts'
import { RoutinePreauthInputSchema } from '#contract/routines/preauthorization.ts'
import type { NewApproval } from '#store/approvals/approvalsRepo.ts'

import type { WantedCall } from '../../engine/authorization.ts'
import type { RunContext } from '../../engine/runContext.ts'
import type { Wants } from '../../tools/wants.ts'
import type { Act, ActOf, Circumstances, Judgement } from './act.types.ts'
import { cardText } from './cardText.ts'
import { digestOf } from './digestOf.ts'
import { directRunOf } from './outside.ts'
import { CARD_MS } from './rules.ts'

const MAX_QUERY = 240

/** The card for a call, or nothing when the run has no reply in which people could see it. */
export function questionFor(
  { id: toolCallId }: WantedCall,
  { id: runId, request, outlet: { messageId } }: RunContext,
  { acts, text, judgement, isolation }: { acts: readonly Act[]; text: Wants['text']; judgement: Judgement } & Pick<Circumstances, 'isolation'>,
): NewApproval | undefined {
  if (messageId === undefined) return undefined
  const { bot, topicId, routine, cause } = request
  const { category, risk, grantScope, explanation, reason } = judgement
  const runsOutside = reason === 'outside_sandbox_once' || reason === 'sandbox_outside_command'
  const localized = text ?? cardText(category, acts, runsOutside)
  const command = acts.find((act) => act.kind === 'command')
  const send = acts.find((act) => act.kind === 'send')
  const site = acts.find((act) => act.kind === 'site')
  const secretUses = acts.flatMap((act) => (act.kind === 'secret' ? [{ name: act.name, revision: act.revision }] : []))
  const query = site?.query && cutText(site.query, MAX_QUERY)
  const canRemember = grantScope !== undefined && risk === 'normal' && !routine && !query
  const preauthorization = routine?.source === 'routine' && routine.preauthorize && risk === 'normal' && !query ? RoutinePreauthInputSchema.safeParse({ category, scope: grantScope }).data : undefined
  const connection = canRemember && secretUses.length === 0 && grantScope.kind === 'connector' ? acts.find((act) => act.kind === 'connection') : undefined
  const onlyReadsSite = category === 'web' && risk === 'normal' && !routine && !query && acts.length === 1 && site?.isPublic && site.onlyReads
  return {
    botId: bot.id, runId, messageId, conversationId: topicId, toolCallId, category, risk, canRemember,
    title: localized.en.title, facts: localized.en.facts, localized, explanation: [...explanation], isolation,
    expiresAt: new Date(Date.now() + CARD_MS).toISOString(),
    ...(routine && { source: routine.source, routineRunId: routine.runId }),
    ...(command && { command: command.line, canAddWritableFolder: isolation.available && !routine && !runsOutside && !command.docker }),
    ...(runsOutside && { directRunRemember: (!routine && reason === 'outside_sandbox_once' && command && secretUses.length === 0 && directRunOf(command)) || (false as const) }),
    ...(site && !command && { url: site.origin, domain: site.host }),
    ...(query && { searchDisclosure: { provider: 'keyless' as const, querySummary: query } }),
    ...(onlyReadsSite && (cause?.taskId ? { taskWebRead: true as const } : { conversationWebDomain: site.host })),
    ...((canRemember || preauthorization) && { grantScope }),
    ...(preauthorization && { canPreauthorize: true }),
    ...(connection && { connectorConsent: { connectorId: connection.connectorId, revision: connection.revision, ...(connection.display && { display: connection.display }) } }),
    ...(send && { draft: draftOf(send, canRemember) }),
    ...(secretUses.length > 0 && { secretUses, canRememberSecrets: !routine && risk === 'normal' }),
  }
}

function draftOf(send: ActOf<'send'>, canRememberTarget: boolean): DraftMetadata {
  const { identity, connectorName, target, connectorId, tool, revision, catalogVersion, content, contentField } = send
  return {
    identity, target, connectorId, tool, revision, catalogVersion, canRememberTarget, editable: contentField !== null,
    contentDigest: digestOf(content), contentLength: Buffer.byteLength(content), ...(connectorName && { connectorName }),
  }
}

/** Whether two cards ask for the same, so that an answer to one answers the other. */
export const isSameQuestion = (one: Approval, other: NewApproval): boolean =>
  said(one) === said(other)

const said = ({ category, title, facts, command, url, secretUses, searchDisclosure }: Approval | NewApproval): string =>
  JSON.stringify([category, title, facts, command, url, secretUses, searchDisclosure])
