import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { plainText } from '../common/text.ts'

export const MAX_COMPUTER_APPS = 50

/** The system's own identifier of an app, in which letter case means nothing. */
export const ComputerAppIdSchema = z
  .string()
  .trim()
  .refine((id) => id.length >= 1 && id.length <= 255 && plainText(id) && !/[/\\]/.test(id), 'Invalid app ID')

export const ComputerAppSchema = z.strictObject({ id: ComputerAppIdSchema, name: z.string().trim().min(1).check(maxLength(200)) })
export type ComputerApp = z.infer<typeof ComputerAppSchema>

/** No two name the same app. */
export const uniqueIds = (ids: readonly string[]) => new Set(ids.map((id) => id.toLowerCase())).size === ids.length

export const ComputerAppIdListSchema = z
  .array(ComputerAppIdSchema)
  .min(1)
  .max(MAX_COMPUTER_APPS)
  .refine(uniqueIds, 'Duplicate app')

/** What a Bot asks for before it operates the desktop. */
export const ComputerApprovalRequestSchema = z.strictObject({
  apps: z
    .array(ComputerAppSchema.extend({ suggested: z.boolean(), blocked: z.boolean() }))
    .min(1)
    .max(MAX_COMPUTER_APPS)
    .refine((apps) => uniqueIds(apps.map(({ id }) => id)), 'Duplicate app')
    .refine((apps) => !apps.some(({ suggested, blocked }) => suggested && blocked), 'Blocked app')
    .refine((apps) => apps.some(({ blocked }) => !blocked), 'No selectable app'),
  reason: z.enum(['first', 'new_app', 'expired', 'coordinates']),
  /** To click by places on a screenshot. */
  coordinatesRequested: z.boolean(),
  /** Unknown on older cards, which then offer no clicking by places. */
  modelAcceptsImages: z.boolean().optional(),
  /** Who receives the screenshots; null for a model on this computer. */
  providerName: z.string().trim().min(1).check(maxLength(200)).nullable(),
  alwaysAppIds: z.array(ComputerAppIdSchema).max(MAX_COMPUTER_APPS),
})
export type ComputerApprovalRequest = z.infer<typeof ComputerApprovalRequestSchema>
