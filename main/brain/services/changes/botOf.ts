import type { ChangesTarget } from '#contract/changes/target.ts'

import type { Brain } from '../../brain.ts'

/** The Bot that the person talks with; for a group, the one that leads all others. */
export function botOf({ store }: Brain, { conversationKey }: Pick<ChangesTarget, 'conversationKey'>): string | undefined {
  return conversationKey.startsWith('dm:') ? conversationKey.slice('dm:'.length) : store.bots.getMain()?.id
}
