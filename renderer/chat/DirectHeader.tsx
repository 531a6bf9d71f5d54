/*
 * Builds the header of a conversation with one Bot from the chat's store, the panel state in
 * navigation, the folder model and the model catalog. The store's topic decides how much is
 * offered: without one there are no folder, model or approval controls, just the topic menu, the
 * profile and the way to a new topic. What the person does here goes out through navigation, the
 * archive hook or the RPC peer.
 */
import { type ReactNode, useMemo } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { AutoCheckFolderMenu } from '../autoCheck/AutoCheckFolderMenu.tsx'
import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useStore } from '../base/stores/store.ts'
import type { Catalog } from '../common/useCatalog.ts'
import { topicsOfBot } from '../common/topicOwner.ts'
import { useTopicArchive } from '../common/useTopicArchive.ts'
import { FolderPicker } from '../folders/FolderPicker.tsx'
import { ProjectMemoryFolderMenu } from '../memory/ProjectMemoryFolderMenu.tsx'
import { ChatHeader } from './ChatHeader.tsx'
import { AutoApproveControl } from './controls/AutoApproveControl.tsx'
import { ModelOverrideControl } from './controls/ModelOverrideControl.tsx'
import type { ChatFolders } from './folders/useChatFolders.ts'
import type { Chat } from './session/useChat.ts'
import { TopicMenu } from './TopicMenu.tsx'

export interface DirectHeaderProps {
  bot: Bot
  chat: Chat
  /** The Bot waits for an answer. */
  isWaiting: boolean
  catalog: Catalog
  folders: ChatFolders
  /** Asks for the folders to be opened, whenever it changes. */
  folderRequest: number
  /** What can be opened beside the conversation. */
  children?: ReactNode
}

/** What a conversation with one Bot has in its header. */
export function DirectHeader({ bot, chat, isWaiting, catalog, folders, folderRequest, children }: DirectHeaderProps) {
  const { peer } = useRpc()
  const { botPanel, navigate, openBotPanel, closeBotPanel } = useNavigation()
  // The owner is memoized so that the archive hook gets the same object until the Bot's id
  // changes, not a new one at every render.
  const { busy: isArchiving, error: archiveError, archive } = useTopicArchive(useMemo(() => topicsOfBot(bot.id), [bot.id]))
  // One selector reads all four values from the same state, so they fit together. Either sign
  // alone makes the chat busy: pending counts even while there is no run id.
  const { conversationId, topic, isBusy, isEmpty } = useStore(chat.source, (state) => ({
    conversationId: state.conversationId,
    topic: state.topic,
    isBusy: state.pending || state.runId !== undefined,
    isEmpty: state.messages.length === 0,
  }))
  // With no panel open this compares undefined and gives false. A panel showing another Bot counts
  // as closed too, so a click on the profile opens this Bot's details.
  const panelOpen = botPanel?.botId === bot.id
  // Testing topic first in a const lets TypeScript treat it as present in the branch below that
  // reads its id and override.
  const canChangeModel = topic && !topic.readOnly && bot.kind !== 'agent' && bot.category === 'chat' && catalog.models.length > 0
  // Waiting wins over working when both hold. The keys with the topic's id mount the model and
  // approval controls anew for another topic, so none of their local state carries over; the menu
  // takes the conversation id, as it is shown without a topic too.
  return (
    <ChatHeader
      name={bot.name}
      bot={bot}
      state={isWaiting ? 'waiting' : isBusy ? 'working' : 'idle'}
      panelOpen={panelOpen}
      onProfile={() => (panelOpen ? closeBotPanel() : openBotPanel(bot.id, 'details', true))}
      details={[
        { key: 'topic', content: <TopicMenu key={conversationId} botId={bot.id} chat={chat} /> },
        ...(folders.model && topic
          ? [{
              key: 'folders',
              content: (
                <FolderPicker
                  model={folders.model}
                  openRequest={folderRequest}
                  disabled={!peer}
                  footer={
                    <>
                      <ProjectMemoryFolderMenu model={folders.model} />
                      <AutoCheckFolderMenu botIds={[bot.id]} conversationId={topic.id} nameOf={() => bot.name} />
                    </>
                  }
                />
              ),
            }]
          : []),
        ...(canChangeModel
          ? [{
              key: 'model',
              content: (
                <ModelOverrideControl
                  key={topic.id}
                  kind="topic"
                  models={catalog.models}
                  override={topic.modelOverride}
                  disabled={!peer}
                  save={(override) => requirePeer(peer).call('chat.topicModel.set', { conversationId: topic.id, override })}
                />
              ),
            }]
          : []),
      ]}
      canBeginTopic={!isEmpty}
      onNewTopic={() => navigate({ name: 'chat', botId: bot.id, draftId: crypto.randomUUID() })}
    >
      {children}
      {topic && (
        <AutoApproveControl
          key={topic.id}
          conversationId={topic.id}
          onArchive={isEmpty ? undefined : () => archive(topic.id)}
          isArchiving={isArchiving}
          archiveError={archiveError}
        />
      )}
    </ChatHeader>
  )
}
