/*
 * Ties a shared source to the life of a component: the effect starts it, and the function that
 * start returns ends that use.
 */
import { useEffect, useMemo } from 'react'

import type { ChangesTarget } from '#contract/changes/target.ts'

import { useRpc } from '../../base/rpc.ts'
import { type Readable, useStore } from '../../base/stores/store.ts'
import { type SourceState, sourcesOf } from './changesSource.ts'

const unread: SourceState = { files: [], isWhole: false }
/**
 * Outside the hook, so that the snapshot stays one object while there is no peer.
 */
const nothing: Readable<SourceState> = { getSnapshot: () => unread, subscribe: () => () => {} }

/** What isn't committed in a folder, for as long as a component shows it. */
export function useChangesSource({ conversationKey, topicId, rootId }: ChangesTarget, needsFiles: boolean) {
  const { peer } = useRpc()
  // Depends on the fields, so a new but equal target keeps its source.
  const source = useMemo(() => peer && sourcesOf(peer).of({ conversationKey, topicId, rootId }), [peer, conversationKey, topicId, rootId])
  useEffect(() => source?.start(needsFiles), [source, needsFiles])
  return { ...useStore(source ?? nothing, (state) => state), refresh: () => source?.refresh() }
}
