import * as z from 'zod'

import { UiNavigationSchema } from '../app/navigation.ts'
import { AvatarImageSchema } from '../common/avatar.ts'
import { IdSchema } from '../common/id.ts'
import { maxLength } from '../common/maxLength.ts'
import { datetime } from '../common/time.ts'
import { LiveIslandKindSchema } from '../settings/liveIsland.ts'

const label = z.string().min(1).check(maxLength(200))
const avatarPart = z.string().min(1).check(maxLength(64))

/** A tool's name, with a short piece of what it works on where that is safe to show. */
const step = z.string().regex(/^[a-z][a-z0-9_]{0,63}(?:: [^\s\p{Cc}\p{Cf}\p{Zl}\p{Zp}][^\p{Cc}\p{Cf}\p{Zl}\p{Zp}]{0,39})?$/u)

export const LiveActivityItemSchema = z.strictObject({
  /** The same while the same work goes on. */
  key: label,
  botId: IdSchema,
  botName: label,
  /** The device on which the work runs, when it isn't this one. */
  runnerName: label.optional(),
  avatar: z.strictObject({ shape: avatarPart, color: avatarPart, eyes: avatarPart, image: AvatarImageSchema.nullable() }),
  kind: LiveIslandKindSchema,
  title: label.nullable(),
  step: step.optional(),
  replying: z.literal(true).optional(),
  localizedTitle: z.strictObject({ zh: label, en: label }).optional(),
  startedAt: datetime,
  /** Where a click leads. */
  target: UiNavigationSchema,
})
export type LiveActivityItem = z.infer<typeof LiveActivityItemSchema>

/** All Bots that are at work, each time anew. */
export const LiveActivitySchema = z.strictObject({ items: z.array(LiveActivityItemSchema).max(20) })
export type LiveActivity = z.infer<typeof LiveActivitySchema>
