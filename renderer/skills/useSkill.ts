/*
 * Keeps one skill current for the view that shows it. Each read makes two calls in turn, first
 * without the resources so that the text is there early, then for everything. A change event or
 * reload raises revision, which aborts the read under way and starts another.
 */
import { useEffect, useState } from 'react'

import type { Methods } from '#contract/methods.ts'
import type { Result } from '#contract/rpc/tables.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { isDisconnected, useRpc, useRpcEvent } from '../base/rpc.ts'
import { skillError } from './skillError.ts'

export type SkillContent = Result<Methods, 'skills.get'>

/** A whole skill: what it says first, and what lies beside it as soon as somebody has looked into that. */
export function useSkill(skillId: string, onRemoved: () => void) {
  const { peer } = useRpc()
  const [known, setKnown] = useState<{ content?: SkillContent; isWhole: boolean; error?: TextKey }>({ isWhole: false })
  const [revision, setRevision] = useState(0)
  const reload = (): void => setRevision((now) => now + 1)
  useRpcEvent('skills.changed', (change) => {
    if (change.skillId !== skillId) return
    // There is nothing left to read after a removal, so the caller decides what to show instead.
    if (change.reason === 'removed') onRemoved()
    else reload()
  })
  useEffect(() => {
    if (!peer) return undefined
    const reading = new AbortController()
    const { signal } = reading
    const read = async (): Promise<void> => {
      const content = await peer.call('skills.get', { skillId, includeResources: false }, { signal })
      // What is shown whole stays so until the next whole one.
      if (!signal.aborted) setKnown((last) => (last.isWhole ? last : { content, isWhole: false }))
      const whole = await peer.call('skills.get', { skillId }, { signal })
      // Replaces the whole record, and so also clears the error of an earlier read.
      if (!signal.aborted) setKnown({ content: whole, isWhole: true })
    }
    // A lost connection isn't told as an error, and a new peer starts the effect again. Any other
    // failure is put beside the content that is already known, which stays on the screen.
    read().catch((failure: unknown) => signal.aborted || isDisconnected(failure) || setKnown((last) => ({ ...last, error: skillError(failure) })))
    return () => reading.abort()
  }, [peer, skillId, revision])
  return { ...known, reload }
}
