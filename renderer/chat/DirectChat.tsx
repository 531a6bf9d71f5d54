/*
 * Puts together the screen of a direct chat: header, messages, writing area and a pane at the
 * side. It gets the chat's source and controller for the target and derives from them the values
 * its parts share. Contexts pass down how to retry a message and how to open settings, files,
 * changes or tasks, so that cards deep in the timeline can do so. The header, the timeline links
 * and the writing area all act on the same pane. Selecting single values from source keeps this
 * large tree from following each piece of a reply.
 */
import { useMemo, useRef, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { useLocalActivity } from '../activity/localActivity.ts'
import { useNavigation } from '../base/navigation.ts'
import { useStore } from '../base/stores/store.ts'
import { ChangesButton } from '../changes/ChangesButton.tsx'
import { ChangesPane } from '../changes/ChangesPane.tsx'
import { ChangesLinkContext } from '../changes/source/link.ts'
import { useChatChanges } from '../changes/source/useChatChanges.ts'
import { useComposerDrafts } from '../common/composerDrafts.ts'
import { useCatalog } from '../common/useCatalog.ts'
import { ExecutionLinkContext } from '../execution/cards/link.ts'
import { TasksButton } from '../execution/TasksButton.tsx'
import { TasksPane } from '../execution/TasksPane.tsx'
import { useTopicExecution } from '../execution/topicExecution.ts'
import { SplitPane } from '../kit/SplitPane.tsx'
import { useT } from '../kit/texts.ts'
import { MemoryNoticesContext, useMemoryNotices } from '../memory/notices/useMemoryNotices.ts'
import { useChatNotices } from '../messages/notices/useNotices.ts'
import { type MessageScene, MessageSceneContext, MessageStateContext } from '../messages/scene.ts'
import { FilePreviewContext } from '../preview/link.ts'
import { PreviewButton } from '../preview/PreviewButton.tsx'
import { useFilePreview } from '../preview/useFilePreview.tsx'
import { BotPanel } from '../profile/BotPanel.tsx'
import { SidePane } from '../sidePane/SidePane.tsx'
import type { SidePaneTab } from '../sidePane/useSidePane.ts'
import { MessageActionsProvider } from './actions/MessageActionsProvider.tsx'
import styles from './ChatScreen.module.css'
import { ComposerArea } from './ComposerArea.tsx'
import { Conversation } from './Conversation.tsx'
import { DirectHeader } from './DirectHeader.tsx'
import { useChatFolders } from './folders/useChatFolders.ts'
import { noActivity } from '../activity/noActivity.ts'
import type { ChatTarget } from './session/snapshot.ts'
import { useChat } from './session/useChat.ts'
import { useDraftKey } from './useDraftKey.ts'
import { usePane } from './usePane.ts'
import { userBubbleStyle } from './userBubble.ts'

/**
 * Starting widths, and also what a breadth returns to when SplitPane reports a change without a
 * width.
 */
const paneWidths = { narrow: 420, wide: 720 }

/** A conversation with one Bot. What changes with every piece of a reply is followed further down, by whoever shows it. */
export function DirectChat({ bot, target }: { bot: Bot; target: ChatTarget }) {
  const t = useT()
  const { botPanel, openBotPanel, openSettings } = useNavigation()
  const chat = useChat(target)
  const { source, controller } = chat
  const conversationId = useStore(source, (state) => state.conversationId)
  // A message that is pending counts as busy even before a run has an id.
  const busy = useStore(source, ({ pending, runId }) => pending || runId !== undefined)
  const live = useLocalActivity(bot.id)
  const catalog = useCatalog()
  // Only approvals of this conversation count. One that is pending in another topic of the same
  // Bot leaves this false.
  const isWaiting = useStore(live ?? noActivity, ({ approvals }) =>
    approvals.some((approval) => approval.status === 'pending' && approval.conversationId === conversationId),
  )
  const notices = useChatNotices(conversationId)
  const memories = useMemoryNotices(bot.id)
  const pane = usePane(bot.id)
  const execution = useTopicExecution(bot.id, conversationId)
  // Taken out of pane so that the memo below depends on this function and not on the whole pane
  // object.
  const { show } = pane
  // Undefined as long as there is no execution, so whoever calls open has to allow for that.
  // Opening selects the task first and then shows the tab; without a taskId the selection is set
  // to undefined.
  const work = useMemo(() => execution && {
    execution,
    open: (taskId?: string): void => {
      execution.select(taskId)
      show('tasks')
    },
  }, [execution, show])
  // Each breadth remembers its own width: dragging the wide pane to 800 leaves the narrow one at
  // 420. The state lives here, so it is lost when the chat mounts anew.
  const [widths, setWidths] = useState(paneWidths)
  const breadth = pane.wide ? 'wide' : 'narrow'
  const changes = useChatChanges(pane)
  const preview = useFilePreview(conversationId, pane)
  const beginning = useStore(source, (state) => state.beginning)
  // A missing conversationId alone proves nothing while the history is still being read, hence
  // both conditions. Once the topic has begun this turns false, and the writing area no longer
  // offers folders.
  const isNew = useStore(source, (state) => state.historyReady && state.conversationId === undefined)
  const folders = useChatFolders({
    botId: bot.id,
    topicId: conversationId,
    beginning: isNew ? { selection: beginning.workplace, set: (workplace) => controller?.setBeginning({ workplace }) } : undefined,
    isRunning: busy || isWaiting,
  })
  // A counter and not a flag, so that each request is a new value and asking a second time is
  // noticed too.
  const [folderRequest, requestFolders] = useState(0)
  // The model set for the topic goes before the Bot's own, so that the credentials opened from a
  // message belong to the provider in use here.
  const provider = useStore(source, (state) => state.topic?.modelOverride?.provider) ?? bot.modelProvider
  // Taken apart so that the scene depends on the two values and not on the object around them. If
  // either is undefined, the scene gets no toolPaths.
  const { home, current } = folders.paths ?? {}
  // Goes into a context, so a new object would render all its readers again. The memo hands out
  // the same one until one of the listed values changes, and anything newly read inside has to
  // join that list.
  const scene = useMemo(
    (): MessageScene => ({
      botId: bot.id,
      bot,
      name: bot.name,
      conversationId,
      live,
      retry: (text, attachmentIds) => void controller?.retry(text, attachmentIds),
      openModels: () => openBotPanel(bot.id, 'details', true),
      openCredentials: () => openSettings('models', provider ? `provider:${provider}` : undefined),
      openFolders: () => requestFolders((now) => now + 1),
      toolPaths: home !== undefined && current !== undefined ? { home, current } : undefined,
    }),
    [home, current, bot, conversationId, live, controller, openBotPanel, openSettings, provider],
  )
  const drafts = useComposerDrafts()
  // The suggestions, the message actions and the writing area must all use this same key, or text
  // written by one would not appear in the other.
  const draftKey = useDraftKey(bot.id, target, conversationId)
  const screen = useRef<HTMLDivElement>(null)
  // Replaces the text of the draft instead of sending it, so the user can still edit it. The
  // search is limited to the main part, which keeps the focus out of fields in the side pane. When
  // the topic is unavailable there may be no field, and then nothing is focused.
  const suggest = (text: string): void => {
    drafts.write(draftKey, { text })
    screen.current?.querySelector('textarea')?.focus()
  }
  const state = useMemo(() => ({ busy, readOnly: false }), [busy])
  // The topicId is left out entirely for a conversation that has not begun, instead of being
  // present as undefined.
  const place = { conversationKey: `dm:${bot.id}` as const, ...(conversationId !== undefined && { topicId: conversationId }) }
  // Sends a text from a pane directly, without touching the draft being written. Resolves to false
  // when there is no controller, so the caller can tell that nothing was sent.
  const send = async (text: string): Promise<boolean> => (await controller?.retry(text, [])) ?? false
  const changesPane = <ChangesPane target={place} botName={bot.name} request={changes.request} wide={pane.wide} running={busy || isWaiting} send={send} />
  const slots = [
    { id: 'changes', content: changesPane },
    { id: 'tasks', content: execution && <TasksPane execution={execution} /> },
    preview.slot,
  ] as const
  // The pane has a single open state for all tabs, so a button counts as open only if its own tab
  // is the one shown.
  const button = (tab: SidePaneTab) => ({ isOpen: pane.open && pane.tab === tab, onToggle: () => pane.toggle(tab) })
  // Given after the spread button props, so it replaces their plain toggle. Opening through
  // changes.open sets the scope to 'uncommitted', whatever a link in the timeline asked for
  // before.
  const toggleChanges = (): void => (button('changes').isOpen ? pane.close() : changes.open({ scope: 'uncommitted' }))
  return (
    <main className={styles['body']} style={userBubbleStyle(bot.avatarColor)}>
      <MessageSceneContext value={scene}>
        <MessageStateContext value={state}>
          <FilePreviewContext value={preview.open}>
            <SplitPane
              label={t('sidePane.edge')}
              size={widths[breadth]}
              onSizeChange={(width = paneWidths[breadth]) => setWidths({ ...widths, [breadth]: width })}
              pane={botPanel?.botId === bot.id ? <BotPanel key={bot.id} bot={bot} conversationId={conversationId} send={send} /> : pane.open && <SidePane pane={pane} slots={slots} />}
            >
              <div ref={screen} className={styles['screen']}>
                <DirectHeader bot={bot} chat={chat} isWaiting={isWaiting} catalog={catalog} folders={folders} folderRequest={folderRequest}>
                  <ChangesButton target={place} {...button('changes')} onToggle={toggleChanges} />
                  {execution && <TasksButton execution={execution} {...button('tasks')} />}
                  <PreviewButton count={preview.count} {...button('preview')} />
                </DirectHeader>
                <MemoryNoticesContext value={memories}>
                  <MessageActionsProvider bot={bot} draftKey={draftKey}>
                    <ChangesLinkContext value={changes.open}>
                      <ExecutionLinkContext value={work}>
                        <Conversation bot={bot} chat={chat} notices={notices} live={live} onSuggest={suggest} />
                      </ExecutionLinkContext>
                    </ChangesLinkContext>
                    <ComposerArea
                      bot={bot}
                      chat={chat}
                      notices={notices}
                      draftKey={draftKey}
                      catalog={catalog}
                      isWaiting={isWaiting}
                      folders={isNew ? folders : undefined}
                      execution={execution}
                      onOpenTasks={() => work?.open()}
                    />
                  </MessageActionsProvider>
                </MemoryNoticesContext>
              </div>
            </SplitPane>
          </FilePreviewContext>
        </MessageStateContext>
      </MessageSceneContext>
    </main>
  )
}
