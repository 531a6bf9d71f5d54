/*
 * Gives everything below it the same ComposerDrafts object, made once and kept across renders.
 */
import { type ReactNode, useState } from 'react'

import { ComposerDrafts, DraftsContext } from './composerDrafts.ts'

export function ComposerDraftProvider({ children }: { children: ReactNode }) {
  const [drafts] = useState(() => new ComposerDrafts())
  return <DraftsContext value={drafts}>{children}</DraftsContext>
}
