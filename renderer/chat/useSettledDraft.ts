import { useEffect } from 'react'

import type { Readable } from '../base/stores/store.ts'
import { useComposerDrafts } from '../common/composerDrafts.ts'
import type { ChatSnapshot } from './session/snapshot.ts'

/** Takes out of the field again what seemed lost and arrived after all. */
export function useSettledDraft(draftKey: string, source: Readable<ChatSnapshot>): void {
  const drafts = useComposerDrafts()
  useEffect(() => {
    const settle = (): void => drafts.settle(draftKey, source.getSnapshot().messages)
    settle()
    return source.subscribe(settle)
  }, [drafts, draftKey, source])
}
