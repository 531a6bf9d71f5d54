import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'

const LABEL = '[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?'

/** A host name, kept in lower case. */
export const DomainSchema = z
  .string()
  .trim()
  .toLowerCase()
  .check(maxLength(253))
  .regex(new RegExp(`^${LABEL}(?:\\.${LABEL})*$`))

export const NetworkSettingsSchema = z.strictObject({
  allowAll: z.boolean(),
  /** The sites that may be reached when not all are. */
  domains: z.array(DomainSchema).max(200),
})
export type NetworkSettings = z.infer<typeof NetworkSettingsSchema>
