/*
 * Shows the results of a message search that a step ran, read back from the log of that step's
 * run. The log's text is parsed against the schema, and what doesn't fit shows nothing. A click on
 * a result first asks the peer whether the conversation can still be read, and then navigates to
 * the message that was found.
 */
import { useEffect, useState } from 'react'

import { type ReadMessagesSearchResult, ReadMessagesSearchResultSchema } from '#contract/chat/readMessages.ts'

import { type ChatView, useNavigation } from '../../base/navigation.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { messageDateTime } from '../../common/timeLabels.ts'
import { useAction } from '../../common/useAction.ts'
import { useTexts } from '../../kit/texts.ts'
import styles from './ReadMessagesSearchStep.module.css'

type Found = ReadMessagesSearchResult['items'][number]

/** What a search of earlier conversations found, each with the way there. */
export function ReadMessagesSearchStep({ runId, toolCallId }: { runId: string; toolCallId: string }) {
  const { t, language } = useTexts()
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const { busy, error, run } = useAction()
  const [found, setFound] = useState<ReadMessagesSearchResult>()
  useEffect(() => {
    const reading = new AbortController()
    const { signal } = reading
    // A call that read or listed conversations has kept nothing to show.
    peer?.call('runs.readLog', { runId, toolCallId }, { signal }).then(({ text }) => signal.aborted || setFound(readSearchOutput(text)), () => {})
    // Ends the read when the ids or the peer change, so a late answer for the former step can't
    // replace the result of the present one.
    return () => reading.abort()
  }, [peer, runId, toolCallId])
  // Covers a read that is still under way, one that failed, and a text that is no search result.
  // An empty search isn't among them: it has `items` of length 0 and gets its own line.
  if (!found) return null
  const open = async ({ conversationId, source }: Found): Promise<void> => {
    // A direct conversation is addressed by its bot and a group conversation by its group; the
    // same route serves for the check and for the navigation.
    const route = source.kind === 'dm' ? { botId: source.botId, topicId: conversationId } : { groupId: source.groupId, topicId: conversationId }
    const view = await run(async (signal): Promise<ChatView> => {
      // One message is enough to prove that the conversation is there. An empty answer fails as
      // well, since `some` is false for an empty list.
      const rows = await requirePeer(peer).call('chat.history', { ...route, limit: 1 }, { signal })
      if (!rows.some((message) => message.conversationId === conversationId)) throw new Error('Conversation unavailable')
      return { name: 'chat', ...route, focus: { messageId: source.messageId } }
    }, () => 'activity.chatUnavailable')
    if (view) navigate(view)
  }
  return (
    <div className={styles['found']}>
      <p>{t(found.items.length > 0 ? 'tool.searchHistoryReference' : 'tool.searchHistoryEmpty')}</p>
      {found.backfillPending && <p>{t('tool.searchHistoryPending')}</p>}
      <ul>
        {found.items.map((item) => (
          <li key={item.source.messageId}>
            <button type="button" disabled={!peer || busy} onClick={() => void open(item)}>{item.title || t('tool.searchHistoryOpen')}</button>
            <small>{[item.importedFrom && t('conversationImport.importedTopic'), messageDateTime(new Date(item.createdAt), language)].filter(Boolean).join(' · ')}</small>
            <p>{item.snippet}</p>
          </li>
        ))}
      </ul>
      {error && <p role="alert">{t(error)}</p>}
    </div>
  )
}

/**
 * Gives undefined on both ways to fail: `JSON.parse` throws on text that isn't JSON, and
 * `safeParse` has no `data` when the JSON has another shape.
 */
function readSearchOutput(output: string): ReadMessagesSearchResult | undefined {
  try {
    return ReadMessagesSearchResultSchema.safeParse(JSON.parse(output)).data
  } catch {
    return undefined
  }
}
