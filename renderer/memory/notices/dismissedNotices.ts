import * as z from 'zod'

import type { MemoryProposal } from '#contract/memory/proposal.ts'

const MAX_KEPT = 100
const placeOf = (botId: string): string => `veskbot.auto-memory-notices.v2.${botId}`

/** Another one when the notice belongs under another message. */
export const noticeKey = ({ id, messageId }: Pick<MemoryProposal, 'id' | 'messageId'>): string => `${id}@${messageId}`

const KeysSchema = z.array(z.string().regex(/^[^@]+@.+$/)).max(MAX_KEPT).catch([])

/** The notices that have gone by themselves, in every window and conversation of the Bot. Nothing depends on their being kept. */
export function readDismissed(botId: string): ReadonlySet<string> {
  try {
    return new Set(KeysSchema.parse(JSON.parse(localStorage.getItem(placeOf(botId)) ?? '[]')))
  } catch {
    return new Set()
  }
}

export function writeDismissed(botId: string, keys: ReadonlySet<string>): void {
  try {
    if (keys.size === 0) localStorage.removeItem(placeOf(botId))
    else localStorage.setItem(placeOf(botId), JSON.stringify([...keys].slice(-MAX_KEPT)))
  } catch {
    // A full or closed storage.
  }
}
