import { useLayoutEffect, useRef } from 'react'

import { directDraftKey, useComposerDrafts } from '../common/composerDrafts.ts'
import type { ChatTarget } from './session/snapshot.ts'

/**
 * Under which a conversation's draft is kept: by its topic, as soon as that is known. What was written for a new topic waits for the
 * next one until it is sent.
 */
export const useDraftKey = (botId: string, { topicId, draftId }: ChatTarget, conversationId: string | undefined): string =>
  useMovingDraft(directDraftKey(botId, conversationId ?? topicId ?? (draftId === undefined ? 'current' : undefined)))

/** Takes what is written along to the next key. */
export function useMovingDraft(key: string): string {
  const drafts = useComposerDrafts()
  const before = useRef(key)
  useLayoutEffect(() => {
    drafts.move(before.current, key)
    before.current = key
  }, [drafts, key])
  return key
}
