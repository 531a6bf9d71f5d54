/*
 * Connects a `Restoring` store to React for one run and derives what the file list needs from it.
 * The store is created when there is a peer, opened by an effect and closed by that effect's
 * cleanup.
 */
import { useContext, useEffect, useMemo } from 'react'

import type { ChangesTarget } from '#contract/changes/target.ts'

import { useRpc } from '../../base/rpc.ts'
import { Store, useStore } from '../../base/stores/store.ts'
import { useT } from '../../kit/texts.ts'
import type { FileSelection } from '../list/FileList.tsx'
import { RestoreRequestsContext } from './requests.ts'
import { Restoring } from './restoring.ts'
import { restorablePaths, restoreObstacle } from './selection.ts'

/**
 * Used while there is no peer, because `useStore` has to be called on each render. Its empty state
 * leaves `chosen` undefined, and so there is no selection.
 */
const nothing = new Store<Partial<ReturnType<Restoring['getSnapshot']>>>({})

/** Which of a run's files can be taken back, and which of them the person chose. */
export function useRestoring({ conversationKey, topicId }: ChangesTarget, runId: string, paths: readonly string[], running: boolean) {
  const t = useT()
  const { peer } = useRpc()
  const requests = useContext(RestoreRequestsContext)
  // Depends on the target's single fields, so a new but equal target object doesn't throw away the
  // store and its ticks.
  const restoring = useMemo(
    () => peer && new Restoring({ peer, target: { conversationKey, ...(topicId !== undefined && { topicId }) }, runId, requests }),
    [peer, conversationKey, topicId, runId, requests],
  )
  useEffect(() => restoring?.open(), [restoring])
  const { checkpoint, chosen, isWorking, pending } = useStore(restoring ?? nothing, (state) => state)
  const possible = useMemo(() => restorablePaths(checkpoint, paths), [checkpoint, paths])
  const selection: FileSelection | undefined = restoring && chosen && {
    label: t('changes.list.all'), chosen, possible, choose: restoring.choose,
    disabled: running || !checkpoint || isWorking === true || pending !== undefined,
    // No reason is given before the checkpoint is read, as each file would otherwise seem to lack
    // a snapshot.
    obstacle: (path) => (checkpoint ? restoreObstacle(checkpoint, path, t) : undefined),
  }
  // Ticked files that can no longer be restored are left out here, though the store may still hold
  // their ticks.
  return { restoring, selection, chosen: useMemo(() => [...possible].filter((path) => chosen?.has(path)), [possible, chosen]) }
}
