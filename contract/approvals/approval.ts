/*
 * Describes the card that asks a person to allow an action, and refuses cards whose fields
 * contradict each other. The plain object checks fields one by one; a chain of refinements on top
 * of it then checks how they combine, such as who may be asked to remember and which offers
 * exclude others. The refinements share a few predicates over the unrefined card. Each reports its
 * own message, so several can fail for one card.
 */
import * as z from 'zod'

import { bilingual } from '../common/bilingual.ts'
import { DigestSchema } from '../common/digest.ts'
import { IdSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { ComputerApprovalRequestSchema } from '../computer/app.ts'
import { DraftMetadataSchema } from '../drafts/draft.ts'
import { DomainSchema } from '../permissions/network.ts'
import { IsolationSchema } from '../permissions/settings.ts'
import { ConnectorNetworkSiteSchema, LoginApprovalRequestSchema } from '../permissions/site.ts'
import { ModelPreferenceSchema } from '../providers/modelReference.ts'
import { SecretNameSchema } from '../secrets/secret.ts'
import { GrantScopeSchema } from './grant.ts'
import { ApprovalCategorySchema, ApprovalStatusSchema, policyExplanation, RiskSchema } from './policy.ts'

/** One row of a card. */
export const ApprovalFactSchema = z.strictObject({
  kind: z.enum(['program', 'read', 'write', 'network', 'cwd', 'warning']),
  value: nameSchema,
  risk: RiskSchema.optional(),
  /** The row's title, or the key of a fixed one; without either it is named by its kind. */
  label: z.string().min(1).check(maxLength(80)).optional(),
  labelKey: z
    .enum([
      'library',
      'note',
      'diff',
      'videoModel',
      'memoryUser',
      'memoryBot',
      'memoryGroup',
      'memoryProject',
      'memoryChange',
      'memoryRemove',
    ])
    .optional(),
})
export type ApprovalFact = z.infer<typeof ApprovalFactSchema>

/**
 * Shared by the card itself and by its texts in each language, so rows have one shape wherever
 * they appear.
 */
const facts = z.array(ApprovalFactSchema)

export const ApprovalTextSchema = z.strictObject({
  title: nameSchema,
  /** What happens once it is allowed. */
  lead: z.string().check(maxLength(1000)).optional(),
  facts,
})
export type ApprovalText = z.infer<typeof ApprovalTextSchema>

/**
 * Both languages are required once a localized text is given; a card cannot carry only one of
 * them.
 */
const localized = z.strictObject({ zh: ApprovalTextSchema, en: ApprovalTextSchema })

/**
 * Holds only what can be checked for a field by itself. The object is strict, so a field that is
 * not declared here is refused. A new optional offer usually needs a refinement below as well, or
 * it could be combined with categories and risks it does not fit.
 */
const card = z.strictObject({
  id: IdSchema,
  botId: IdSchema,
  runId: IdSchema,
  messageId: IdSchema,
  conversationId: IdSchema.nullable().optional(),
  toolCallId: nameSchema,
  /** Absent: a routine's run has its id, every other is a chat's. */
  source: z.enum(['chat', 'routine', 'trial']).optional(),
  routineRunId: IdSchema.nullable().optional(),
  canPreauthorize: z.boolean().optional(),
  category: ApprovalCategorySchema,
  risk: RiskSchema,
  title: nameSchema,
  /** The site may be allowed for the rest of the conversation. */
  conversationWebDomain: DomainSchema.optional(),
  /** Reading public pages may be allowed for the task. */
  taskWebRead: z.literal(true).optional(),
  /** A command from an editor's terminal, which may be allowed for that session. */
  editorSession: z.literal(true).optional(),
  searchDisclosure: z
    .strictObject({ provider: z.enum(['duckduckgo', 'bing', 'keyless']), querySummary: z.string().min(1).check(maxLength(240)) })
    .optional(),
  command: nameSchema.optional(),
  url: nameSchema.optional(),
  domain: DomainSchema.optional(),
  facts,
  explanation: policyExplanation.optional(),
  localized: localized.optional(),
  videoModel: ModelPreferenceSchema.optional(),
  /** Models to choose from, each with the card's text for it. */
  modelOptions: z
    .array(
      z.strictObject({ id: DigestSchema, label: z.string().min(1).check(maxLength(500)), localized }),
    )
    .optional(),
  /** What "remember" would allow for good. */
  grantScope: GrantScopeSchema.optional(),
  grantScopeProviderName: z.string().check(maxLength(200)).optional(),
  computer: ComputerApprovalRequestSchema.optional(),
  login: LoginApprovalRequestSchema.optional(),
  connectorNetworkSite: ConnectorNetworkSiteSchema.optional(),
  /** The first use of a connection. */
  connectorConsent: z
    .strictObject({
      connectorId: IdSchema,
      revision: z.int().positive(),
      display: z
        .strictObject({ name: bilingual(512), tool: z.string().check(maxLength(4096)), description: z.string().check(maxLength(4096)) })
        .optional(),
    })
    .optional(),
  /** For display alone: what is approved is tied to the call, not to these words. */
  connectorCall: z
    .strictObject({
      bot: z.string().check(maxLength(200)),
      name: z.string().check(maxLength(512)),
      tool: z.string().check(maxLength(4096)),
      label: bilingual(4096).optional(),
    })
    .optional(),
  secretUses: z
    .array(z.strictObject({ name: SecretNameSchema, revision: z.int().positive() }))
    .max(200)
    .optional(),
  rememberOnly: z.literal('secrets').optional(),
  canRememberSecrets: z.boolean().optional(),
  draft: DraftMetadataSchema.optional(),
  canRemember: z.boolean(),
  /** What may be allowed for good when a program runs directly; false offers this one time only. */
  directRunRemember: z
    .union([
      z.strictObject({ folder: z.string().min(1).check(maxLength(4096)), program: z.string().min(1).check(maxLength(256)) }),
      z.literal(false),
    ])
    .optional(),
  canAddWritableFolder: z.boolean().optional(),
  expiresAt: datetime,
  isolation: IsolationSchema,
  status: ApprovalStatusSchema,
  remembered: z.boolean(),
  /** The conversation went on without the answer. */
  superseded: z.literal(true).optional(),
  createdAt: datetime,
  resolvedAt: datetime.nullable(),
})
/**
 * The helpers take the type of the unrefined card because they run inside the refinements from
 * which ApprovalSchema, and so the type Approval, is built.
 */
type Card = z.infer<typeof card>

/**
 * An empty list counts as using no secrets, the same as an absent one.
 */
const usesSecrets = ({ secretUses }: Card) => !!secretUses?.length
/**
 * The common condition for offers that reach beyond one action: normal risk, no routine and no
 * secrets. Conversation websites, editor sessions and connector consent all rely on it, so
 * loosening it loosens all three.
 */
const isPlain = (approval: Card) => approval.risk === 'normal' && !approval.routineRunId && !usesSecrets(approval)

/**
 * Ties the origin to the routine run and limits what may be remembered or allowed ahead. The
 * checks return at the first contradiction, and all of them share one message.
 */
function hasValidOrigin(approval: Card): boolean {
  const { routineRunId, category, draft, canRemember, risk } = approval
  // An absent source is derived from the run's id, so a card with neither counts as a chat's.
  const source = approval.source ?? (routineRunId ? 'routine' : 'chat')
  // Both sides being equal is the faulty case. A chat with a routineRunId gives true and true, a
  // routine or trial without one gives false and false; both are refused. A null id counts as
  // none.
  if ((source === 'chat') === !!routineRunId) return false
  // Outside a chat, only sending with a draft that allows its tool to be remembered may offer to
  // remember. A draft without canRememberTool, or another category, leaves a routine's card to
  // this one time.
  const mayRemember = source === 'chat' || (category === 'send_out' && draft?.canRememberTool === true)
  if (canRemember && !mayRemember) return false
  // Allowing ahead is for routines of normal risk. A false value passes like an absent one, so a
  // chat's card may state it.
  return !approval.canPreauthorize || (source === 'routine' && risk === 'normal')
}

/**
 * Accepts a card without consent at once. With consent, the card must be about the connector and
 * nothing else, and must be able to remember the answer.
 */
function hasValidConnectorConsent(approval: Card): boolean {
  const { connectorConsent, grantScope, draft, computer, login } = approval
  if (!connectorConsent) return true
  // The ids must match: otherwise the person would be asked about one connector while the lasting
  // scope named another.
  const coversConnector = grantScope?.kind === 'connector' && grantScope.connectorId === connectorConsent.connectorId
  const isAlone = !draft && !computer && !login && isPlain(approval)
  return approval.category === 'connector' && approval.canRemember && coversConnector && isAlone
}

/**
 * Checks the offer to let a program run directly. It distinguishes three states: undefined means
 * no direct run, false a direct run that is allowed once, and an object one that may be allowed
 * for good.
 */
function hasValidDirectRun(approval: Card): boolean {
  const { directRunRemember, category, risk, canRemember, routineRunId } = approval
  // Compared with undefined, not by truthiness, because false is a real answer that must still
  // meet the conditions below.
  if (directRunRemember === undefined) return true
  // The ordinary canRemember has to be off, as what can be remembered here is the folder and
  // program in directRunRemember itself.
  if (category !== 'run_command' || risk !== 'danger' || canRemember) return false
  // Allowing once is open to routines and to commands with secrets. The folder and program are
  // not: { folder: '/a', program: 'make' } passes for a chat without secrets and fails as soon as
  // a routineRunId is set.
  return directRunRemember === false || (!routineRunId && !usesSecrets(approval))
}

/** A question to the person whether a Bot may do something. */
export const ApprovalSchema = card
  .refine(hasValidOrigin, 'Invalid approval origin')
  .refine(
    ({ category, canRemember, canPreauthorize, grantScope }) =>
      category !== 'memory' || (!canRemember && !canPreauthorize && !grantScope),
    'Memory confirmation cannot grant authority',
  )
  .refine(
    ({ connectorNetworkSite, category, canRemember, grantScope }) =>
      !connectorNetworkSite || (category === 'connector' && !canRemember && !grantScope),
    'Invalid connection network approval',
  )
  .refine(
    ({ computer, category, canRemember }) => !computer || (category === 'computer' && !canRemember),
    'Invalid computer approval',
  )
  .refine((approval) => {
    const { conversationWebDomain, taskWebRead, category, login, computer, searchDisclosure } = approval
    if (!conversationWebDomain && !taskWebRead) return true
    // The two offers exclude each other, so a card asks either for one domain in the conversation
    // or for public pages in the task.
    const isAlone = !login && !computer && !searchDisclosure && !(conversationWebDomain && taskWebRead)
    // Even without other requests on the card, danger, a routine or secrets rule out these wider
    // offers through isPlain.
    return category === 'web' && isAlone && isPlain(approval)
  }, 'Invalid conversation website consent')
  .refine(
    (approval) =>
      !approval.editorSession ||
      (approval.category === 'run_command' && !approval.canRemember && isPlain(approval)),
    'Invalid session command consent',
  )
  .refine(({ login, category, computer }) => !login || (category === 'web' && !computer), 'Invalid login approval')
  .refine(hasValidDirectRun, 'Invalid direct-run consent')
  .refine(hasValidConnectorConsent, 'Invalid connector consent')
export type Approval = z.infer<typeof ApprovalSchema>
