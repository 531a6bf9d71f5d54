/*
 * Archives or restores a topic through its owner and then navigates, to a new topic or to the
 * restored one. Both ways share one `useAction`, so they exclude each other, and both compare the
 * view before and after the wait to see whether the person has moved on.
 */
import { useEffect, useRef } from 'react'

import { RpcError } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { actionError } from './actionError.ts'
import type { TopicOwner } from './topicOwner.ts'
import { type Action, useAction } from './useAction.ts'

const LIMIT_MS = 15_000

/** Puts a topic away, or brings one back, and moves on unless the person has gone elsewhere meanwhile. */
export function useTopicArchive(owner: TopicOwner): Pick<Action, 'busy' | 'error'> & Record<'archive' | 'restore', (topicId: string) => void> {
  const { peer } = useRpc()
  const { view, navigate } = useNavigation()
  const { busy, error, run } = useAction()
  const current = useRef(view)
  // Runs after every render, so that a function still waiting with an old `view` in its closure
  // can read the present one here.
  useEffect(() => {
    current.current = view
  })

  const archive = async (topicId: string): Promise<void> => {
    const before = view
    const archived = await run((signal) => owner.archive(requirePeer(peer), topicId, { signal, timeoutMs: LIMIT_MS }), topicArchiveError)
    if (archived && current.current === before) navigate(owner.newTopic())
  }
  const restore = async (topicId: string): Promise<void> => {
    const before = view
    const restored = await run(async (signal) => {
      const brain = requirePeer(peer)
      const limits = { signal, timeoutMs: LIMIT_MS }
      await owner.restore(brain, topicId, limits)
      // Gives false when the view has changed: the topic is restored but not opened. Opening takes
      // time too, hence the second comparison after `run`.
      return current.current === before && owner.open(brain, topicId, limits)
    }, topicArchiveError)
    if (restored && current.current === before) navigate(owner.view(topicId))
  }
  return { busy, error, archive: (topicId) => void archive(topicId), restore: (topicId) => void restore(topicId) }
}

const reasons: Readonly<Partial<Record<string, TextKey>>> = {
  topic_archive_busy: 'topic.archiveBusy',
  topic_workplace_busy: 'topic.archiveBusy',
  group_topic_busy: 'topic.archiveBusy',
  topic_archive_routine: 'topic.archiveRoutine',
  topic_unavailable: 'topic.unavailable',
  group_topic_unavailable: 'topic.unavailable',
  group_topic_stale: 'topic.unavailable',
}

/**
 * The message of an `RpcError` serves as the code: 'group_topic_stale' gives 'topic.unavailable'.
 * A code without an entry, or another kind of error, falls through to `actionError`.
 */
export const topicArchiveError = (error: unknown): TextKey => (error instanceof RpcError && reasons[error.message]) || actionError(error)
