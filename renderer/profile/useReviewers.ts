import type { Bot } from '#contract/bots/bot.ts'

import { useWorkspace } from '../base/workspace.ts'

/** The Bots that can read and judge code; nothing until they are known. */
export function useReviewers(): readonly Bot[] | undefined {
  const { bots, isKnown } = useWorkspace(({ bots: known, loading, error }) => ({ bots: known, isKnown: !loading && !error }))
  return isKnown ? bots.filter(({ archivedAt, category, modelId, kind }) => !archivedAt && category === 'chat' && modelId !== null && kind !== 'agent') : undefined
}
