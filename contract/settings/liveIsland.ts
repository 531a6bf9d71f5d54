import * as z from 'zod'

/** What kinds of work the live island shows, in the order in which the settings list them. */
export const LiveIslandKindSchema = z.enum(['chat', 'group', 'routine', 'waiting'])
export type LiveIslandKind = z.infer<typeof LiveIslandKindSchema>
export const LIVE_ISLAND_KINDS = LiveIslandKindSchema.options

export const LiveIslandContentSchema = z.enum(['full', 'avatars'])
export type LiveIslandContent = z.infer<typeof LiveIslandContentSchema>
