import * as z from 'zod'

import { countSchema, IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'

const uuid = '[0-9a-fA-F]{8}(?:-[0-9a-fA-F]{4}){3}-[0-9a-fA-F]{12}'

/** The chats with a Bot, or those of a group. */
export const SidebarKeySchema = z.string().regex(new RegExp(`^(?:dm|group):${uuid}$`))
export type SidebarKey = z.infer<typeof SidebarKeySchema>

export const SidebarEntrySchema = z.strictObject({
  conversationKey: SidebarKeySchema,
  pinnedAt: datetime.nullable(),
  /** The section of the sidebar, not a group of Bots. */
  groupId: IdSchema.nullable(),
  hiddenAt: datetime.nullable(),
  unread: z.boolean(),
  waitingForPlan: z.boolean().optional(),
  lastReadAt: datetime.nullable(),
})
export type SidebarEntry = z.infer<typeof SidebarEntrySchema>

/** A section that the person made. */
export const SidebarGroupSchema = z.strictObject({
  id: IdSchema,
  name: z.string().trim().min(1).check(maxLength(200)),
  position: countSchema,
  collapsed: z.boolean(),
  createdAt: datetime,
})
export type SidebarGroup = z.infer<typeof SidebarGroupSchema>
