import type { Readable } from '../../base/stores/store.ts'
import { waitRpc } from '../../base/waitRpc.ts'

/** The messages of a conversation, of which older ones can be read. */
export interface MessageHistory
  extends Readable<{ messages: readonly { id: string }[]; hasMore: boolean; loading: boolean; loadingMore: boolean; historyError: boolean }> {
  loadMore: (signal?: AbortSignal) => Promise<void>
}

const MAX_PAGES = 25

/** Reads older messages until the one that is looked for is among them. */
export async function findMessage(history: MessageHistory, id: string, signal: AbortSignal): Promise<'found' | 'missing' | 'failed'> {
  const seen = new Set<string | undefined>()
  for (;;) {
    await waitRpc(() => settled(history, signal), signal)
    const { messages, hasMore, historyError } = history.getSnapshot()
    if (messages.some((message) => message.id === id)) return 'found'
    if (historyError) return 'failed'
    const first = messages[0]?.id
    if (!hasMore || first === undefined || seen.size === MAX_PAGES || seen.has(first)) return 'missing'
    seen.add(first)
    await history.loadMore(signal)
  }
}

/** Ends when no messages are being read. */
async function settled({ getSnapshot, subscribe }: MessageHistory, signal: AbortSignal): Promise<void> {
  const isIdle = (): boolean => !getSnapshot().loading && !getSnapshot().loadingMore
  if (isIdle()) return
  const { promise, resolve } = Promise.withResolvers<void>()
  const unsubscribe = subscribe(() => isIdle() && resolve())
  signal.addEventListener('abort', () => resolve(), { once: true })
  await promise
  unsubscribe()
}
