import * as z from 'zod'

import { maxLength } from '../common/maxLength.ts'

/** To the island's page. */
export const LIVE_ISLAND_STATE = 'veskbot-island:state'
/** From it. */
export const LIVE_ISLAND_READY = 'veskbot-island:ready'
export const LIVE_ISLAND_ACTION = 'veskbot-island:action'

export interface IslandItem {
  /** Stable while the same work goes on. */
  readonly key: string
  readonly name: string
  readonly text: string
  /** Where it is done, when not on this computer. */
  readonly runner?: string
  /** What a press does, in words. */
  readonly open: string
  readonly avatar: { readonly shape: string; readonly color: string; readonly eyes: string; readonly image: string | null }
  /** In ms since 1970. */
  readonly startedAt: number
}

export interface IslandView {
  /** One work at a time with its text, or everybody's face. */
  readonly mode: 'full' | 'avatars'
  /** Those of times and of how many work are templates with "{count}". */
  readonly labels: Readonly<Record<'previous' | 'next' | 'working' | 'seconds' | 'minutes' | 'hours', string>>
  readonly items: readonly [IslandItem, ...IslandItem[]]
}

/** The view with the appearance of the system; null clears the page. */
export type IslandState = (IslandView & { readonly theme: 'light' | 'dark' }) | null

export const IslandActionSchema = z.discriminatedUnion('kind', [
  z.strictObject({ kind: z.literal('open'), key: z.string().min(1).check(maxLength(200)) }),
  /** As laid out, so that the window covers no more. */
  z.strictObject({ kind: z.literal('size'), width: z.int().min(1).max(1200), height: z.int().min(1).max(200) }),
])
export type IslandAction = z.infer<typeof IslandActionSchema>

/** `veskbotIsland`, the page's way to the process that shows it. */
export interface IslandBridge {
  readonly onState: (listener: (state: IslandState) => void) => void
  readonly act: (action: IslandAction) => void
}
