import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { LanguageSettingSchema, ThemeSettingSchema } from '../settings/appearance.ts'

const text = (limit: number) => z.string().check(maxLength(limit))

/** An avatar without its picture, which the snapshot does not keep. */
const look = z.strictObject({
  shape: text(32),
  color: text(32),
  eyes: text(32),
  image: z.boolean().optional(),
})

const looks = {
  avatar: look.optional(),
  members: z.array(look).max(4).optional(),
  memberCount: z.int().min(0).max(100).optional(),
}

const entry = z.strictObject({
  key: text(80),
  name: text(200),
  unread: z.boolean(),
  pinned: z.boolean().optional(),
  /** The main Bot's conversation. */
  main: z.boolean().optional(),
  failed: z.boolean().optional(),
  sectionId: text(80).optional(),
  time: datetime.optional(),
  preview: text(200).optional(),
  ...looks,
})

const message = z.strictObject({
  id: text(100),
  role: z.enum(['user', 'assistant']),
  text: text(4_000),
  at: datetime.optional(),
  sender: z.strictObject({ name: text(200), avatar: look }).optional(),
})

const conversation = z.strictObject({
  botId: z.uuid().optional(),
  groupId: z.uuid().optional(),
  topicId: z.uuid().optional(),
  name: text(200),
  ...looks,
  /** The messages reach back to the beginning of the topic. */
  complete: z.boolean().optional(),
  messages: z.array(message).max(20),
})

/** What the window shows at its next start, before the application and its brain are there. */
export const StartupSnapshotSchema = z.strictObject({
  version: z.literal(1),
  language: LanguageSettingSchema,
  theme: ThemeSettingSchema,
  entries: z.array(entry).max(50),
  sections: z.array(z.strictObject({ id: text(80), name: text(200), collapsed: z.boolean() })).max(50).optional(),
  inboxCount: z.int().min(0).max(1_000_000),
  /** The person has a picture. */
  userAvatarImage: z.boolean().optional(),
  /** The label that tells when routines may run. */
  background: z
    .enum(['workspace.background', 'workspace.backgroundNever', 'workspace.backgroundOnAc', 'workspace.backgroundAlways'])
    .optional(),
  conversation: conversation.optional(),
})
export type StartupSnapshot = z.infer<typeof StartupSnapshotSchema>
