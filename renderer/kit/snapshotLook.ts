import type { Bot } from '#contract/bots/bot.ts'

import { type AvatarLook, botAvatarLook, type StoredLook } from './Avatar.tsx'

/** What the start-up display keeps of an avatar: its figure, and whether there is a picture, but never the picture. */
export interface SnapshotLook extends AvatarLook {
  image?: true
}

type PicturedBot = StoredLook & Pick<Bot, 'avatarImage'>

const MAX_MEMBERS = 4
const MAX_COUNT = 100

export function snapshotLook(bot: PicturedBot | undefined, unknown = false): SnapshotLook {
  return { ...botAvatarLook(bot, unknown), ...(bot?.avatarImage && { image: true }) }
}

/** Takes a group's members in their order; one whose Bot is not known leaves its place empty. */
export function snapshotMembers(bots: readonly (PicturedBot | undefined)[]): { members: SnapshotLook[]; memberCount: number } {
  return {
    members: bots.slice(0, MAX_MEMBERS).map((bot) => snapshotLook(bot, true)),
    memberCount: Math.min(bots.length, MAX_COUNT),
  }
}
