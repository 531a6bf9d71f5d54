/*
 * Defines lasting permissions: what a scope can cover, and which scopes fit which category. A
 * scope is told apart by its kind, and a grant joins one scope to a category and a Bot. The shapes
 * are checked first by the union; the final refinement then looks the kind up in a table, because
 * a well-formed scope can still be wrong for its category.
 */
import * as z from 'zod'

import { DigestSchema } from '../common/digest.ts'
import { IdSchema, nameSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { ComputerAppIdListSchema } from '../computer/app.ts'
import { ExecutionLocationTargetSchema } from '../execution/location.ts'
import { type Category, CategorySchema } from '../permissions/category.ts'
import { DomainSchema } from '../permissions/network.ts'
import { CredentialSiteSchema } from '../permissions/site.ts'
import { SecretNameSchema } from '../secrets/secret.ts'

/**
 * Allows longer names than a provider or model part, which is held to 200.
 */
const toolName = z.string().min(1).check(maxLength(4096))
const modelPart = z.string().min(1).check(maxLength(200))

/** Absent in grants from before other places existed: then it is this computer alone. */
const target = ExecutionLocationTargetSchema.optional()

/** What a lasting permission covers. */
export const GrantScopeSchema = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('send_target'),
    connectorId: IdSchema,
    tool: nameSchema,
    target: z.string().check(maxLength(4096)),
    definitionDigest: DigestSchema,
    targetDigest: DigestSchema,
  }),
  z.strictObject({ kind: z.literal('secret'), name: SecretNameSchema }),
  z.strictObject({ kind: z.literal('connector'), connectorId: IdSchema }),
  z.strictObject({
    kind: z.literal('connector_tool'),
    connectorId: IdSchema,
    tool: toolName,
    definitionDigest: DigestSchema,
  }),
  z.strictObject({
    kind: z.literal('programs'),
    topicId: IdSchema.optional(),
    programs: z.array(nameSchema).min(1),
    root: nameSchema,
    target,
  }),
  z.strictObject({ kind: z.literal('folder'), path: nameSchema, target }),
  z.strictObject({ kind: z.literal('workplace'), topicId: IdSchema.optional(), root: nameSchema, target }),
  z.strictObject({ kind: z.literal('domain'), domain: DomainSchema }),
  /** Apps alone: a click by places on a screenshot can never be allowed beforehand. */
  z.strictObject({ kind: z.literal('apps'), apps: ComputerAppIdListSchema }),
  z.strictObject({ kind: z.literal('login'), site: CredentialSiteSchema }),
  z.strictObject({ kind: z.literal('submit'), domain: DomainSchema }),
  /** Public pages, read without cookies. */
  z.strictObject({ kind: z.literal('web_read') }),
  z.strictObject({ kind: z.literal('paid_image'), provider: modelPart, model: modelPart }),
])
export type GrantScope = z.infer<typeof GrantScopeSchema>

/**
 * Decides which kinds of scope a category can be granted for good. A category without a row can
 * have no grant at all, so a new category stays closed until it is added, and a new kind of scope
 * is unusable until a row lists it.
 */
const SCOPES_OF_CATEGORY: Partial<Record<Category, readonly GrantScope['kind'][]>> = {
  computer: ['apps'],
  connector: ['connector', 'connector_tool'],
  send_out: ['send_target'],
  run_command: ['programs', 'secret'],
  read_file: ['folder'],
  list_dir: ['folder'],
  write_file: ['workplace'],
  web: ['domain', 'login', 'submit', 'web_read', 'paid_image'],
}

/** A lasting permission of a Bot. */
export const GrantSchema = z
  .strictObject({
    id: IdSchema,
    botId: IdSchema,
    groupId: IdSchema.nullable().optional(),
    category: CategorySchema,
    scope: GrantScopeSchema,
    createdAt: datetime,
    revokedAt: datetime.nullable(),
  })
  .refine(({ category, scope, groupId }) => {
    // A missing row gives undefined, which the fallback turns into a refusal. For "web", a
    // "domain" scope is found in the row and passes, while "folder" is not and fails.
    const isAllowed = SCOPES_OF_CATEGORY[category]?.includes(scope.kind) ?? false
    // Control of apps is granted only within a group: a groupId that is null or absent makes a
    // "computer" grant invalid. Other categories may leave it out.
    return isAllowed && (category !== 'computer' || !!groupId)
  }, 'Grant scope does not match category')
export type Grant = z.infer<typeof GrantSchema>
