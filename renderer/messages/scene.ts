import { createContext, useContext } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import type { LocalActivity } from '../activity/localActivity.ts'

/** What all messages of one conversation share. It stays the same object while the conversation is open. */
export interface MessageScene {
  /** Whose conversation it is; in a group, whoever coordinates it. */
  botId: string
  bot?: Bot | undefined
  /** Who speaks, where a message doesn't name somebody else. */
  name: string
  conversationId?: string | undefined
  groupId?: string | undefined
  /** Names whose mentions are marked. */
  mentionNames?: readonly string[] | undefined
  /** Folders that paths are shortened by. */
  toolPaths?: { home: string; current: string } | undefined
  /** What the Bot does right now, and through which its requests are answered. */
  live?: LocalActivity | undefined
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
