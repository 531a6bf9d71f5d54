import { type ComponentType, createContext, useContext } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Message } from '#contract/chat/message.ts'

import type { RunActivity } from '../activity/localActivity.ts'
import type { Readable } from '../base/stores/store.ts'

/** What the Bots of a conversation do right now, and what they asked for. */
export interface LiveState {
  runActivity?: RunActivity | undefined
  /** What they asked for could not be read. */
  error?: boolean
}

/** What all messages of one conversation share. It stays the same object while the conversation is open. */
export interface MessageScene {
  /** Whose conversation it is; in a group, whoever coordinates it. */
  botId: string
  bot?: Bot | undefined
  /** Who speaks, where a message doesn't name somebody else. */
  name: string
  conversationId?: string | undefined
  groupId?: string | undefined
  /** Who speaks in a group, by their ids. */
  members?: ReadonlyMap<string, Bot> | undefined
  /** What a group adds below its messages. */
  Footer?: ComponentType<{ message: Message }> | undefined
  /** Names whose mentions are marked. */
  mentionNames?: readonly string[] | undefined
  /** Folders that paths are shortened by. */
  toolPaths?: { home: string; current: string } | undefined
  live?: (Readable<LiveState> & { refresh: () => Promise<void> }) | undefined
  /** Sends a message again, with files that are stored already. */
  retry: (text: string, attachmentIds: readonly string[]) => void
  openModels: () => void
  openCredentials: () => void
  openFolders?: (() => void) | undefined
}

export const MessageSceneContext = createContext<MessageScene | undefined>(undefined)

export function useMessageScene(): MessageScene {
  const scene = useContext(MessageSceneContext)
  if (!scene) throw new Error('useMessageScene must be used inside a conversation')
  return scene
}

/** What changes often and matters to few: whoever needs it reads it where it is needed, not in the message as a whole. */
export interface MessageState {
  /** The conversation can't take another message now. */
  busy: boolean
  /** Nothing can be done with the messages but read them. */
  readOnly: boolean
}

export const MessageStateContext = createContext<MessageState>({ busy: false, readOnly: false })
export const useMessageState = (): MessageState => useContext(MessageStateContext)
