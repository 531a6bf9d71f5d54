/*
 * Keeps the skill list of a Bot, or of a group for it, current. Change events are counted in
 * changes, and after a pause the first effect turns them into a new revision, on which the second
 * effect reads the list again. reload skips the pause and raises revision at once.
 */
import { useEffect, useState } from 'react'

import type { Skill } from '#contract/skills/skill.ts'

import { isDisconnected, useRpc, useRpcEvent } from '../base/rpc.ts'
import { keepRecords } from '../base/stores/unchanged.ts'
import { readUpTo } from '../base/stores/readUpTo.ts'

const MOST = 1000
/** Many changes at once are read together. */
const PAUSE_MS = 150

/** The skills of a Bot, or those that a group keeps for it. */
export function useSkills(botId: string, groupId?: string) {
  const { peer } = useRpc()
  const [known, setKnown] = useState<{ skills?: readonly Skill[]; failed: boolean }>({ failed: false })
  const [revision, setRevision] = useState(0)
  const [changes, setChanges] = useState(0)
  const reload = (): void => setRevision((now) => now + 1)
  useRpcEvent('skills.changed', (change) => {
    // Both ids have to match: without a groupId, a change within a group leaves this list alone.
    if (change.botId === botId && change.groupId === groupId) setChanges((count) => count + 1)
  })
  useEffect(() => {
    if (changes === 0) return undefined
    // Each further event clears the timer and sets a new one. Ten events 50 ms apart therefore
    // lead to a single read, 150 ms after the last of them.
    const timer = setTimeout(reload, PAUSE_MS)
    return () => clearTimeout(timer)
  }, [changes])
  useEffect(() => {
    if (!peer) return undefined
    const reading = new AbortController()
    const { signal } = reading
    readUpTo<Skill>(MOST, (last, limit) => peer.call('skills.list', { botId, groupId, limit, before: last?.id }, { signal })).then(
      (skills) => !signal.aborted && setKnown((last) => ({ skills: keepRecords(last.skills ?? [], skills, ({ id }) => id), failed: false })),
      (failure: unknown) => signal.aborted || isDisconnected(failure) || setKnown((last) => ({ ...last, failed: true })),
    )
    // Also drops the answer of a read for an earlier Bot or group, which could otherwise arrive
    // late and replace the new list.
    return () => reading.abort()
  }, [peer, botId, groupId, revision])
  return { ...known, reload }
}
