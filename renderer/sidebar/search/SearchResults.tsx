/*
 * Draws the answer of a search as rows that open a chat. Bots, groups and topics come under one
 * heading with a common count, messages under a second. Topics and messages name only ids, so
 * their owner is looked up in the maps `bots` and `groups`, and a message first needs its
 * conversation from the answer. Below the rows stand the button for older messages and the lines
 * for failure, loading and no match.
 */
import type { ReactNode } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'
import type { SearchConversation } from '#contract/search/methods.ts'

import type { ChatView } from '../../base/navigation.ts'
import { listTime, messageDateTime } from '../../common/timeLabels.ts'
import { BotAvatar } from '../../kit/Avatar.tsx'
import { Button } from '../../kit/Button.tsx'
import { GroupAvatar } from '../../kit/GroupAvatar.tsx'
import { useTexts } from '../../kit/texts.ts'
import { Highlight } from './Highlight.tsx'
import styles from './SearchResults.module.css'
import type { Search } from './useSearch.ts'

export interface SearchResultsProps {
  query: string
  search: Search
  /**
   * With `groups`, the source of names and avatars for topics and messages; an id that is missing
   * here gets the text for an unknown chat.
   */
  bots: ReadonlyMap<string, Bot>
  groups: ReadonlyMap<string, Group>
  onOpen: (view: ChatView) => void
}

/** What a search found: whole conversations first, then single messages. */
export function SearchResults({ query, search: { found, isSearching, failed, more }, bots, groups, onOpen }: SearchResultsProps) {
  const { language, t } = useTexts()
  // Messages carry only a `conversationId`, and this leads from it to the conversation. Before the
  // first answer the argument is `undefined`, which gives an empty map.
  const owners = new Map(found?.conversations?.map((conversation) => [conversation.id, conversation]))
  const members = ({ members: all }: Group): ReactNode => (
    <GroupAvatar size={32}>{all.map(({ botId }) => <BotAvatar key={botId} bot={bots.get(botId)} label="" />)}</GroupAvatar>
  )
  // A group that is found goes before a Bot. If neither is known, or there is no topic at all, the
  // name is a fallback text and the avatar is drawn without a Bot.
  const ownerOf = (topic: SearchConversation | undefined): { name: string; avatar: ReactNode } => {
    const group = topic?.groupId ? groups.get(topic.groupId) : undefined
    const bot = topic?.botId ? bots.get(topic.botId) : undefined
    return { name: (group ?? bot)?.name ?? t('workspace.searchUnknownChat'), avatar: group ? members(group) : <BotAvatar bot={bot} size={32} label="" /> }
  }
  // The defaults let everything below count and map before there is an answer.
  const { bots: foundBots = [], groups: foundGroups = [], topics = [], messages = [] } = found ?? {}
  // Two Bots, one group and three topics make a count of 6; messages are counted apart.
  const chats = foundBots.length + foundGroups.length + topics.length
  return (
    <div className={styles['results']} aria-busy={isSearching}>
      {chats > 0 && <h2>{t('workspace.searchChats', { count: chats })}</h2>}
      {foundBots.map((bot) => (
        <Result key={bot.id} avatar={<BotAvatar bot={bot} size={32} label="" />} title={bot.name} query={query} onOpen={() => onOpen({ name: 'chat', botId: bot.id })} />
      ))}
      {foundGroups.map((group) => (
        <Result key={group.id} avatar={members(group)} title={group.name} query={query} onOpen={() => onOpen({ name: 'chat', groupId: group.id })} />
      ))}
      {topics.map((topic) => {
        const { name, avatar } = ownerOf(topic)
        return (
          <Result key={topic.id} avatar={avatar} title={topic.title || t('workspace.openChat')} query={query} onOpen={() => onOpen(viewOf(topic))}>
            {name}
          </Result>
        )
      })}
      {messages.length > 0 && <h2>{t('workspace.searchMessages', { count: messages.length })}</h2>}
      {messages.map((message) => {
        // May be missing from the answer. The message is then still shown under the fallback name,
        // but its row gets no `onOpen` and is disabled, as there is no view to lead to.
        const topic = owners.get(message.conversationId)
        const { name, avatar } = ownerOf(topic)
        // Used for the two labels only; the `time` element keeps the string as it came.
        const at = new Date(message.createdAt)
        return (
          <Result
            key={message.id}
            avatar={avatar}
            title={topic?.title ? `${name} · ${topic.title}` : name}
            query={query}
            time={<time dateTime={message.createdAt} title={messageDateTime(at, language)}>{listTime(at, language)}</time>}
            onOpen={topic && (() => onOpen({ ...viewOf(topic), focus: { messageId: message.id } }))}
          >
            <Highlight text={message.snippet ?? message.content} query={query} />
          </Result>
        )
      })}
      {found?.nextCursor && <Button variant="ghost" loading={isSearching} onClick={more}>{t('workspace.searchOlder')}</Button>}
      {failed && <p role="alert">{t('workspace.failed')}</p>}
      {!found && isSearching && <p role="status">{t('common.loading')}</p>}
      {found && !found.nextCursor && chats + messages.length === 0 && <p role="status">{t('workspace.noMatch')}</p>}
    </div>
  )
}

/**
 * Turns a conversation into the view that opens it. In a group the id becomes `threadId` for a
 * thread and `topicId` otherwise: id `t1` of kind `thread` in group `g1` gives `{ name: 'chat',
 * groupId: 'g1', threadId: 't1' }`. An empty title is left out.
 */
const viewOf = ({ id, kind, botId, groupId, title }: SearchConversation): ChatView => {
  if (groupId) return { name: 'chat', groupId, ...(kind === 'thread' ? { threadId: id } : { topicId: id, ...(title && { topicTitle: title }) }) }
  // Without a `botId` the `topicId` is dropped as well, which leaves the plain chat view.
  return { name: 'chat', ...(botId && { botId, topicId: id }) }
}

interface ResultProps {
  avatar: ReactNode
  title: string
  query: string
  time?: ReactNode
  /**
   * `undefined` disables the row, so callers must pass it on purpose.
   */
  onOpen: (() => void) | undefined
  children?: ReactNode
}

/**
 * The whole row is one button, which lets the arrow keys of the list stop at it. The title is
 * marked here, while a snippet arrives in `children` already marked.
 */
function Result({ avatar, title, query, time, onOpen, children }: ResultProps) {
  return (
    <button type="button" disabled={!onOpen} className={styles['result']} onClick={onOpen}>
      {avatar}
      <span className={styles['texts']}>
        <span className={styles['line']}>
          <b title={title}><Highlight text={title} query={query} /></b>
          {time}
        </span>
        {children && <span className={styles['more']}>{children}</span>}
      </span>
    </button>
  )
}
