import * as z from 'zod'

import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { plainText } from '../common/text.ts'
import { datetime } from '../common/time.ts'
import { CredentialSiteSchema } from '../permissions/site.ts'

const label = z.string().trim().min(1).check(maxLength(200)).refine(plainText)
const note = z.string().check(maxLength(1000))
const botIds = z.array(IdSchema).max(500)

/** What can be shown of an account that the person has on a website. */
export const CredentialSchema = z.strictObject({
  id: IdSchema,
  site: CredentialSiteSchema,
  /** Never the user name itself. */
  label,
  note,
  /** Who may see and use it; others are never offered it. */
  botIds,
  hasPassword: z.boolean(),
  hasTotp: z.boolean().default(false),
  createdAt: datetime,
  updatedAt: datetime,
  lastUsedAt: datetime.nullable(),
})
export type Credential = z.infer<typeof CredentialSchema>

export const CredentialStatusSchema = z.strictObject({
  /** Something can be saved. */
  storage: z.boolean(),
  /** A password can be shown again, to a person whom the system knows. */
  reveal: z.boolean(),
})

/** With an id it changes an account, and a user name or password that is absent stays as it is. */
export const CredentialSaveSchema = z.strictObject({
  id: IdSchema.optional(),
  /** As typed. */
  site: z.string().min(1).check(maxLength(2048)),
  label: label.optional(),
  username: z.string().trim().min(1).check(maxLength(500)).refine(plainText).optional(),
  password: z.string().min(1).check(maxLength(1000)).optional(),
  /** The secret of one-time codes; null removes it. */
  totp: z.string().trim().min(1).check(maxLength(4096)).nullable().optional(),
  note: note.optional(),
  botIds,
})
