/*
 * Defines the single shape that an audit entry's detail can take: a strict object whose top-level
 * fields are all optional. Fields are grouped by subject, and each group is a function, so its
 * schemas are built when the lazy schema at the end is first used, not on import. The groups are
 * spread into one object, so a key has to be unique across them; a later group would silently
 * replace an earlier one's field. A key that no group names makes the whole detail fail. Nested
 * objects are not loosened: one that is present must bring its own required fields.
 */
import * as z from 'zod'

import { ApprovalCategorySchema, ApprovalStatusSchema, reasonCode, RiskSchema } from '../approvals/policy.ts'
import { DigestSchema } from '../common/digest.ts'
import { countSchema, IdSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { MAX_GENERATED_IMAGES } from '../images/generation.ts'
import { ImageModeSchema } from '../images/model.ts'
import { MemoryOwnerSchema } from '../memory/memory.ts'
import { DomainSchema } from '../permissions/network.ts'
import { SandboxBlockKindSchema } from '../permissions/sandboxBlock.ts'
import { ThinkingLevelSchema } from '../providers/modelReference.ts'
import { DispatchModelSwitchSchema } from '../providers/modelSwitch.ts'
import { SecretNameSchema } from '../secrets/secret.ts'
import { workKey } from '../skills/delivery.ts'

/**
 * Nothing is trimmed here, so a single space passes while an empty text is refused; a field with
 * nothing to say has to be left out.
 */
const short = z.string().min(1).check(maxLength(200))
const path = z.string().min(1).check(maxLength(4096))
/**
 * Zero is refused and 10,000 itself still passes, so an amount of nothing can only be expressed by
 * leaving the field out.
 */
const usd = z.number().positive().max(10_000)
/**
 * Both ends are included: upTo(3) takes 0, 1, 2 and 3 but refuses 4 and 1.5.
 */
const upTo = (limit: number) => z.int().min(0).max(limit)
/**
 * Builds an anchored pattern from the limit: words(20) gives ^[a-z_]{1,20}$, so state_changed
 * passes while capitals, digits, spaces, hyphens and an empty text fail. Codes get through,
 * sentences don't. The limit has to be a whole number of at least 1, or the pattern breaks.
 */
const words = (limit: number) => z.string().regex(new RegExp(`^[a-z_]{1,${limit}}$`))

/**
 * Taking an event off this list does not make entries that carry it unreadable: authEvent below
 * turns it into 'unknown'. That fallback is a member itself, so a detail that was parsed once
 * parses again to the same value.
 */
export const AuditAuthEventSchema = z.enum([
  'oauth.connected',
  'oauth.disconnected',
  'oauth.subscription_removed',
  'oauth.subscriptions_removed',
  'oauth.chatgpt_migrated',
  'oauth.failed',
  'oauth.reauth_required',
  'oauth.risk_acknowledged',
  'oauth.risk_acknowledged_models_may_be_enabled',
  'unknown',
])

/**
 * The two counts stop at 50 inclusive. A caller with 51 messages has to cap the number first,
 * since one field out of range fails the whole detail and not just that field.
 */
const people = () => ({
  botName: short,
  targetBotName: short,
  taskTitle: short,
  taskSummary: short,
  groupName: short,
  target: short,
  botRole: z.enum(['coordinator', 'assignee']),
  actor: z.enum(['user', 'automatic', 'system', 'phone']),
  groupId: IdSchema,
  targetBotId: IdSchema,
  childRunId: IdSchema,
  taskId: IdSchema,
  conversationId: IdSchema,
  messageCount: upTo(50),
  conversationCount: upTo(50),
})

/**
 * Parsing can change a value here: authEvent keeps 'oauth.connected' but turns an unlisted
 * 'oauth.example' into 'unknown'. Only the event's name is forgiven; a text over the length limit
 * or a value that isn't a string still fails. The video estimate may be 0, unlike the amounts that
 * use usd.
 */
const models = () => ({
  dispatchThinking: ThinkingLevelSchema,
  dispatchModelSwitch: DispatchModelSwitchSchema,
  providerId: nameSchema,
  providerName: short,
  modelId: short,
  previousModelId: short,
  /** An event that is no longer known stays readable, without its old text. */
  authEvent: z
    .string()
    .check(maxLength(200))
    .transform((event) => AuditAuthEventSchema.safeParse(event).data ?? 'unknown'),
  imageMode: ImageModeSchema,
  imageCount: upTo(MAX_GENERATED_IMAGES),
  video: z.strictObject({
    duration: z.int().min(1).max(30),
    size: z.string().check(maxLength(40)),
    status: z.enum(['queued', 'generating', 'downloading', 'done', 'failed', 'cancelled']),
    estimateUsd: z.number().min(0).max(3000).optional(),
    workspaceSaved: z.boolean().optional(),
    promptSnippet: z.string().check(maxLength(120)),
  }),
})

/**
 * A round limit is recorded as a pair: once groupRoundLimit is present, both before and after are
 * required, each from 1 to 10. A change from 3 to 5 reads as before 3, after 5.
 */
const groupsAndWorkflows = () => ({
  groupRoundLimit: z.strictObject({ before: z.int().min(1).max(10), after: z.int().min(1).max(10) }),
  collaborationAction: z.enum(['assign', 'ask', 'complete', 'cancel', 'completion_wake', 'return']),
  workflowRunId: IdSchema,
  workflowAction: z.enum(['retry', 'skip', 'reassign', 'accept']),
  stepId: workKey,
  stepCount: upTo(20),
})

/**
 * Scope and owner id borrow their rules from the memory owner's schema, so a change there also
 * changes which entries parse here. They are two separate optional fields, so this schema accepts
 * one without the other.
 */
const memories = () => ({
  memoryScope: MemoryOwnerSchema.shape.scope,
  memoryOwnerId: MemoryOwnerSchema.shape.ownerId,
  memoryId: IdSchema,
  memoryProposalId: IdSchema,
})

/**
 * A knowledge write needs both byte counts whatever its action, so a creation or deletion has to
 * give a number for each side too. A download's commit is the full 40 lowercase hex digits; a
 * shortened hash is refused. The runtime's mirror flag is either true or absent, and false fails.
 */
const connectionsAndSkills = () => ({
  connectorConsent: z.enum(['once', 'bot', 'all']),
  credentialId: IdSchema,
  installationId: IdSchema,
  connectorId: IdSchema,
  connectorOperationId: IdSchema,
  /** Secrets that the connection used, by name alone. */
  secretNames: z.array(SecretNameSchema).max(64),
  revision: countSchema,
  catalogVersion: countSchema,
  botIds: z.array(IdSchema).max(500),
  knowledgeWrite: z.strictObject({
    action: z.enum(['create', 'update', 'delete']),
    ref: z.string().min(1).check(maxLength(1000)),
    previousBytes: countSchema,
    bytes: countSchema,
  }),
  pluginInstall: z.strictObject({
    name: z.string().check(maxLength(200)),
    version: z.string().check(maxLength(100)),
    components: countSchema,
    domains: z.array(z.string().check(maxLength(260))).max(100),
  }),
  skillDownload: z.strictObject({
    host: z.string().min(1).check(maxLength(253)),
    owner: z.string().min(1).check(maxLength(100)).optional(),
    repo: z.string().min(1).check(maxLength(100)).optional(),
    ref: z.string().min(1).check(maxLength(512)).optional(),
    commit: z
      .string()
      .regex(/^[0-9a-f]{40}$/)
      .optional(),
  }),
  skillRuntime: z.strictObject({
    runtime: z.enum(['python', 'node']),
    packages: upTo(1000),
    result: z.enum(['ready', 'failed', 'removed', 'approved']),
    mirror: z.literal(true).optional(),
    reasonCode: z.string().check(maxLength(64)).optional(),
    skillId: IdSchema.optional(),
    planHash: DigestSchema.optional(),
  }),
})

/**
 * The two AGENTS.md fields have to stay although counts replaced them: the object is strict, so
 * without them an entry that carries either one would no longer parse. The newer counts are
 * optional for the same reason, as such an entry lacks them.
 */
const imports = () => ({
  importDistillationConsent: z.strictObject({
    importId: IdSchema,
    provider: z.string().min(1).check(maxLength(256)),
    model: z.string().min(1).check(maxLength(256)),
    conversations: countSchema,
    estimatedTokens: countSchema,
  }),
  conversationImport: z.strictObject({
    importId: IdSchema,
    source: z.string().min(1).check(maxLength(32)),
    state: z.enum(['completed', 'cancelled', 'failed', 'undone']),
    topics: countSchema,
    messages: countSchema,
    memories: countSchema.optional(),
    persona: z.literal(true).optional(),
    /** The counts below took the place of these two. */
    projectFile: z.literal('AGENTS.md').optional(),
    keptProjectFile: z.literal('AGENTS.md').optional(),
    projectFiles: countSchema.optional(),
    folders: countSchema.optional(),
    keptProjectFiles: countSchema.optional(),
    keptFolders: countSchema.optional(),
  }),
  originTool: z.enum(['claude-code', 'codex', 'cursor', 'vesk', 'opencode']),
  itemKind: z.enum(['skill', 'mcp', 'plugin']),
  itemName: short,
  outcome: z.enum(['imported', 'skipped', 'failed']),
})

/**
 * The key reasonCode is a plain text of up to 80 characters, while policySteps checks each step
 * with the imported schema of the same name; the two are not interchangeable. In externalAgent
 * only agentId is required, and actionKind has to be a lowercase code of at most 20 characters.
 */
const decisions = () => ({
  approvalId: IdSchema,
  grantId: IdSchema,
  preauthId: IdSchema,
  routineId: IdSchema,
  routineRunId: IdSchema,
  /** "external_agent": done by another program by means of this one. */
  source: z.enum(['chat', 'routine', 'trial', 'external_agent']),
  category: ApprovalCategorySchema,
  risk: RiskSchema,
  decision: z.enum(['allow', 'deny']),
  remember: z.boolean(),
  status: ApprovalStatusSchema,
  reason: z.string(),
  reasonCode: z.string().min(1).check(maxLength(80)),
  policySteps: z.array(reasonCode).max(200),
  answeredVia: z.literal('acp'),
  acpClient: z.strictObject({ name: z.string().check(maxLength(120)), version: z.string().check(maxLength(100)) }),
  acpFolders: z.array(z.string().check(maxLength(32_768))).max(21),
  externalAgent: z.strictObject({
    agentId: z.enum(['codex', 'claude', 'cursor', 'opencode', 'antigravity', 'custom']),
    isolation: z.enum(['sandbox', 'unisolated']).optional(),
    actionKind: words(20).optional(),
    mapped: z.boolean().optional(),
    steps: countSchema.optional(),
    roots: countSchema.optional(),
  }),
})

/**
 * An implementation version is a decimal number, a colon and 64 lowercase hex digits, so '3:'
 * followed by a full digest passes, while the digest alone or '3:abc' fails.
 */
const toolCalls = () => ({
  toolName: z.string().min(1).check(maxLength(80)),
  toolCallId: nameSchema,
  toolId: short,
  schemaVersion: DigestSchema,
  implementationVersion: z.string().regex(/^\d+:[0-9a-f]{64}$/),
  effectClass: z.enum(['idempotent', 'local_effect', 'external']),
  attempt: upTo(1000),
  /** Bookkeeping that the activity log leaves out. */
  internal: z.boolean(),
  durationMs: countSchema,
})

/**
 * Flags declared as literal true are either true or left out, so a caller must not write false for
 * noMatches or outsideSandbox. An exitCode of null differs from an absent one: null was recorded,
 * absent says nothing. The list of sandbox block kinds can't be empty, and its upper bound follows
 * the number of kinds that the enum knows.
 */
const commands = () => ({
  command: z.string(),
  commandHome: path,
  /** What the call said it would touch, which proves nothing about what it did. */
  commandReads: z.array(path).max(16),
  commandWrites: z.array(path).max(16),
  programs: z.array(nameSchema),
  cwd: nameSchema,
  /** Folders that the person opened for this one command. */
  writeRoots: z.array(path).max(16),
  exitCode: z.int().nullable(),
  /** A search that found nothing, and so did not fail. */
  noMatches: z.literal(true),
  timedOut: z.boolean(),
  stopped: z.boolean(),
  outsideSandbox: z.literal(true),
  outsideFilters: z.literal('pinned_system_path'),
  sandboxBlockKinds: z.array(SandboxBlockKindSchema).min(1).max(SandboxBlockKindSchema.options.length),
  trigger: z.literal('background_finished'),
  backgroundCommandId: IdSchema,
  /** 0 is the check right after the turn, the others follow a fix. */
  round: upTo(3),
})

/**
 * The path field follows nameSchema, not the local path constant that the command folders use, so
 * the two have separate limits.
 */
const filesAndWeb = () => ({
  path: nameSchema,
  fileExtension: z.string().min(1).check(maxLength(16)),
  url: nameSchema,
  domain: nameSchema,
  /** Stands for the exact address, which is not written down. */
  sourceDigest: DigestSchema,
  bytes: countSchema,
  contentDigest: z.string().check(maxLength(200)),
  contentLength: countSchema,
  edited: z.boolean(),
  pageExtract: z.enum(['auxiliary', 'fallback']),
  pdfProgress: z.strictObject({ read: upTo(20), total: upTo(20), truncated: z.boolean() }),
  browser: z.enum(['chrome', 'edge', 'brave', 'chromium', 'firefox', 'unknown']),
  browserAction: z.string().min(1).check(maxLength(32)),
  signedIn: z.array(DomainSchema).max(3),
  handoff: z.enum(['shown', 'continued', 'declined', 'timeout', 'cancelled']),
})

/**
 * A changed setting is a letter followed by up to 63 letters, digits, dots or underscores, 64
 * characters in all. 'theme.color' passes; 'theme=dark' fails, which keeps an assignment with its
 * value out of the log.
 */
const devices = () => ({
  deviceId: IdSchema,
  deviceName: short,
  deviceTarget: short,
  phoneData: z.enum(['media', 'media_get', 'sms_code', 'calls', 'notifications']),
  itemCount: upTo(100),
  /** The settings that a phone changed, by name alone. */
  fields: z.array(z.string().regex(/^[A-Za-z][A-Za-z0-9_.]{0,63}$/)).max(40),
})

/**
 * Raising a cap from 5 to 8 dollars is recorded as costUsd 8 and amountUsd 3. Both have to be
 * above zero, whereas the counts are whole numbers with a schema of their own.
 */
const maintenance = () => ({
  fileCount: countSchema,
  movedCount: countSchema,
  skippedCount: countSchema,
  olderThanDays: upTo(36_500),
  runCount: countSchema,
  eventCount: countSchema,
  executionCount: countSchema,
  entryCount: countSchema,
  removedCount: countSchema,
  scriptCount: countSchema,
  botCount: countSchema,
  groupCount: countSchema,
  skillCount: countSchema,
  /** Rounds of a run's automatic continuations. */
  used: countSchema,
  restore: z.enum(['resumed', 'discarded', 'dropped', 'kept']),
  /** A workflow's cost cap after it was raised, and by how much. */
  costUsd: usd,
  amountUsd: usd,
})

/**
 * The before and after of a setting accept a value of whatever type, while those of a repair are
 * lowercase state codes of up to 64 characters. A repair may omit after, but its outcome is
 * required.
 */
const leadBot = () => ({
  veskHealth: z.strictObject({
    scope: z.enum(['all', 'bot', 'group']),
    total: upTo(10_000),
    kinds: z.array(z.strictObject({ kind: words(32), count: upTo(10_000) })).max(16),
  }),
  veskSetting: z.strictObject({
    scope: z.string().check(maxLength(100)),
    key: z.string().check(maxLength(120)),
    before: z.unknown(),
    after: z.unknown(),
  }),
  veskRepair: z.strictObject({
    action: words(40),
    targetKind: words(32),
    before: words(64),
    after: words(64).optional(),
    outcome: z.enum(['fixed', 'state_changed', 'failed', 'unavailable']),
  }),
})

/**
 * The facts of an entry of the activity log: ids, counts, codes and decisions, never content, values or secrets. Each
 * kind of entry fills the fields that suit it. They are so many that no start waits for them: the first entry does.
 */
export const AuditDetailSchema = z.lazy(() =>
  z
    .strictObject({
      ...people(),
      ...models(),
      ...groupsAndWorkflows(),
      ...memories(),
      ...connectionsAndSkills(),
      ...imports(),
      ...decisions(),
      ...toolCalls(),
      ...commands(),
      ...filesAndWeb(),
      ...devices(),
      ...maintenance(),
      ...leadBot(),
    })
    .partial(),
)
/**
 * Inferred from the parsed result, so authEvent has the type of the listed events and not of a
 * free string, and readers have to expect each field to be undefined.
 */
export type AuditDetail = z.infer<typeof AuditDetailSchema>
