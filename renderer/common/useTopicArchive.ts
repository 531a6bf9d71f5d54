import { useEffect, useRef } from 'react'

import { RpcError } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { actionError } from './actionError.ts'
import { type Action, useAction } from './useAction.ts'

const LIMIT_MS = 15_000

/** Puts a Bot's topic away, or brings one back, and moves on unless the person has gone elsewhere meanwhile. */
export function useTopicArchive(botId: string): Pick<Action, 'busy' | 'error'> & Record<'archive' | 'restore', (topicId: string) => void> {
  const { peer } = useRpc()
  const { view, navigate } = useNavigation()
  const { busy, error, run } = useAction()
  const current = useRef(view)
  useEffect(() => {
    current.current = view
  })

  const archive = async (topicId: string): Promise<void> => {
    const before = view
    const archived = await run((signal) => requirePeer(peer).call('topics.archive', { botId, topicId }, { signal, timeoutMs: LIMIT_MS }), topicArchiveError)
    if (archived && current.current === before) navigate({ name: 'chat', botId, draftId: crypto.randomUUID() })
  }
  const restore = async (topicId: string): Promise<void> => {
    const before = view
    const topic = { botId, topicId }
    const restored = await run(async (signal) => {
      await requirePeer(peer).call('topics.restore', topic, { signal, timeoutMs: LIMIT_MS })
      return current.current === before && requirePeer(peer).call('topics.switch', topic, { signal, timeoutMs: LIMIT_MS })
    }, topicArchiveError)
    if (restored && current.current === before) navigate({ name: 'chat', ...topic })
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

export const topicArchiveError = (error: unknown): TextKey => (error instanceof RpcError && reasons[error.message]) || actionError(error)
