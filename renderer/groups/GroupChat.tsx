/*
 * Draws one topic of a group, or a draft that has no conversation yet: header, conversation,
 * composer, and a side slot for a profile, the group panel or the side pane. The session store
 * supplies the conversation id, and most decisions follow from it together with the target:
 * whether the topic is new, past or read-only. Those answers choose the folder model, the buttons
 * and whether there is a composer. Messages deeper in the tree reach the composer, the tasks and
 * the previews through contexts, whose values are memoized here.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'

import { AutoCheckFolderMenu } from '../autoCheck/AutoCheckFolderMenu.tsx'
import { useNavigation } from '../base/navigation.ts'
import { useStore } from '../base/stores/store.ts'
import { useWorkspace } from '../base/workspace.ts'
import { conversationWork } from '../base/workState.ts'
import { ChangesButton } from '../changes/ChangesButton.tsx'
import { ChangesPane } from '../changes/ChangesPane.tsx'
import { ChangesLinkContext } from '../changes/source/link.ts'
import { useChatChanges } from '../changes/source/useChatChanges.ts'
import { MessageActionsProvider } from '../chat/actions/MessageActionsProvider.tsx'
import styles from '../chat/ChatScreen.module.css'
import { NewTopicFolders } from '../chat/folders/NewTopicFolders.tsx'
import { useConversation } from '../chat/session/useChat.ts'
import { useMovingDraft } from '../chat/useDraftKey.ts'
import { useCoveredPane } from '../chat/usePane.ts'
import { userBubbleStyle } from '../chat/userBubble.ts'
import { type DraftChange, groupDraftKey, useComposerDrafts } from '../common/composerDrafts.ts'
import { useCatalog } from '../common/useCatalog.ts'
import { FolderPicker } from '../folders/FolderPicker.tsx'
import { Button } from '../kit/Button.tsx'
import { SplitPane } from '../kit/SplitPane.tsx'
import { useT } from '../kit/texts.ts'
import { ProjectMemoryFolderMenu } from '../memory/ProjectMemoryFolderMenu.tsx'
import { useChatNotices } from '../messages/notices/useNotices.ts'
import { MessageSceneContext, MessageStateContext } from '../messages/scene.ts'
import { FilePreviewContext } from '../preview/link.ts'
import { PreviewButton } from '../preview/PreviewButton.tsx'
import { useFilePreview } from '../preview/useFilePreview.tsx'
import { BotPanel } from '../profile/BotPanel.tsx'
import { SidePane } from '../sidePane/SidePane.tsx'
import type { SidePaneTab } from '../sidePane/useSidePane.ts'
import { useMembersActivity } from './activity/membersActivity.ts'
import { GroupComposer } from './composer/GroupComposer.tsx'
import { GroupConversation } from './conversation/GroupConversation.tsx'
import { useDraftFolders } from './folders/useDraftFolders.ts'
import { useGroupFolders } from './folders/useGroupFolders.ts'
import { GroupHeader } from './header/GroupHeader.tsx'
import { type GroupLink, GroupLinkContext } from './link.ts'
import { GroupPanel } from './panel/GroupPanel.tsx'
import { useGroupPanel } from './panel/useGroupPanel.ts'
import { groupController, type GroupTarget } from './session/groupSession.ts'
import { GroupStatus } from './status/GroupStatus.tsx'
import { GroupTasksButton } from './tasks/GroupTasksButton.tsx'
import { GroupTasksPane } from './tasks/GroupTasksPane.tsx'
import { useOpenThread } from './tasks/useOpenThread.ts'
import { useGroupScene } from './useGroupScene.ts'

/**
 * Both the starting widths and the values a reset returns to: `onSizeChange` called without a
 * width falls back to the entry for the current breadth.
 */
const paneWidths = { narrow: 420, wide: 720 }

export interface GroupChatProps {
  group: Group
  members: readonly Bot[]
  /**
   * Either `{ groupId, topicId }` or `{ groupId, draftId }`. `ShownTopic` derives the component's
   * key from it, so a target with another key mounts a new chat with fresh local state.
   */
  target: GroupTarget
  /** The topic of a draft exists from now on. */
  onBegun: (conversationId: string) => void
}

/** One topic of a group. */
export function GroupChat({ group, members, target, onBegun }: GroupChatProps) {
  const t = useT()
  const { navigate } = useNavigation()
  const chat = useConversation(groupController, target)
  const { source } = chat
  // Undefined while a draft has not begun. It can become defined while the target still carries
  // its `draftId`.
  const conversationId = useStore(source, (state) => state.conversationId)
  const isDraft = 'draftId' in target
  // Tells the parent which conversation the draft became. `onBegun` has to keep its identity
  // between renders: the parent stores a new object on each call and renders again, so a callback
  // made anew each time would run this effect over and over.
  useEffect(() => {
    if (isDraft && conversationId !== undefined) onBegun(conversationId)
  }, [isDraft, conversationId, onBegun])

  const { id: groupId, coordinatorBotId } = group
  // A topic other than the group's current one is history. With the current conversation 'b', the
  // target topic 'a' is history and 'b' is not; a draft never is.
  const isHistory = !isDraft && target.topicId !== group.conversationId
  // The current topic is also read-only once it is archived. Drafts are exempt, because the group
  // may still carry the archive time of its old topic while a new one is being written.
  const readOnly = !isDraft && (isHistory || Boolean(group.topicArchivedAt))
  const live = useMembersActivity(group.members.map(({ botId }) => botId))
  // Undefined means that the group is idle; the folder model, the changes pane, the message state
  // and the composer all test for that.
  const work = useWorkspace((workspace) => conversationWork(workspace, `group:${groupId}`))
  const notices = useChatNotices(conversationId)
  const catalog = useCatalog()
  const panel = useGroupPanel(members)
  // A profile or the group panel takes the same slot as the side pane and is drawn ahead of it, so
  // the pane is told whether one is open and how to close it.
  const pane = useCoveredPane(panel.isOpen, panel.close)
  // Each breadth keeps its own width. Dragging the narrow pane to 500 leaves the wide one at 720,
  // and going back to narrow gives 500 again.
  const [widths, setWidths] = useState(paneWidths)
  const breadth = pane.wide ? 'wide' : 'narrow'
  // Folders of a topic that exists. The draft's folders come from the hook below; both hooks run
  // on every render, as hooks must, and `isNew` picks the model for the picker.
  const current = useGroupFolders(group, work !== undefined)
  const selection = useStore(source, ({ beginning }) => beginning.workplace)
  // The choice lives in the session's store under `beginning`, not in this component. Without a
  // controller `set` does nothing, and the picker is disabled then.
  const draft = useDraftFolders({ group, selection, set: (workplace) => chat.controller?.setBeginning({ workplace }) })
  // Goes by the conversation, not the target: a draft that has begun is still `isDraft` but no
  // longer `isNew`, so it gets the buttons, status and folder menus of a real topic without a
  // remount.
  const isNew = conversationId === undefined
  const changes = useChatChanges(pane)
  const preview = useFilePreview(conversationId, pane)
  const { threadId, open: openTasks } = useOpenThread(pane)
  const drafts = useComposerDrafts()
  // The conversation id goes into the key, and it arrives while the draft is open. Everything
  // below uses the key this hook returns, so that writing, filling and the composer agree on one
  // draft.
  const draftKey = useMovingDraft(groupDraftKey(groupId, conversationId))
  // Used to find the composer's textarea and focus it. In a read-only topic there is no composer,
  // and the optional call then has nothing to focus.
  const screen = useRef<HTMLDivElement>(null)
  // A counter rather than a flag, so that each request is a new value: 0, then 1, then 2. A flag
  // left at true could not ask a second time.
  const [folderRequest, requestFolders] = useState(0)
  const nameOf = (id: string): string => members.find((member) => member.id === id)?.name ?? t('group.member')
  const write = (change: DraftChange): void => {
    drafts.write(draftKey, change)
    screen.current?.querySelector('textarea')?.focus()
  }
  const openFolders = useCallback(() => requestFolders((now) => now + 1), [])
  const scene = useGroupScene({ group, members, conversationId, live, openFolders })
  // Memoized because a new object would make each reader of the context render again, even when
  // neither value has changed.
  const state = useMemo(() => ({ busy: work !== undefined, readOnly }), [work, readOnly])
  // The bot behind the first open request whose run belongs to this group. A request whose run is
  // not in `runs` is passed over, and the composer then names no one.
  const asking = useWorkspace(({ runs, requests }) => [...requests.values()].find(({ runId }) => runs.get(runId)?.groupId === groupId)?.botId)
  const place = { conversationKey: `group:${groupId}` as const }
  /** What is said about changes goes to whoever coordinates the work on them. */
  const { controller } = chat
  // Resolves to false when there is no controller or the send yields nothing, so callers can tell
  // that the text did not go out. Each call gets a fresh message id and mentions the coordinator
  // alone.
  const sendToCoordinator = useCallback(
    async (text: string): Promise<boolean> =>
      (await controller?.send({ id: crypto.randomUUID(), text, files: [], stored: [] }, { mentions: [coordinatorBotId] })) ?? false,
    [controller, coordinatorBotId],
  )
  const fill = useCallback((text: string): void => {
    drafts.fill(draftKey, text)
    screen.current?.querySelector('textarea')?.focus()
  }, [drafts, draftKey])
  // Abilities that do not apply are left out instead of set to undefined, as spreading `false`
  // adds nothing. An open topic or a draft has all three, an archived current topic only
  // `openTasks`, and history none, since history is read-only as well.
  const link = useMemo(
    (): GroupLink => ({ ...(!readOnly && { sendChanges: sendToCoordinator, fill }), ...(!isHistory && { openTasks }) }),
    [readOnly, isHistory, sendToCoordinator, fill, openTasks],
  )
  const slots = [
    { id: 'tasks', content: !isHistory && <GroupTasksPane group={group} members={members} threadId={threadId} open={openTasks} /> },
    {
      id: 'changes',
      content: (
        <ChangesPane target={place} botName={nameOf(coordinatorBotId)} request={changes.request} wide={pane.wide} running={work !== undefined} send={sendToCoordinator} />
      ),
    },
    preview.slot,
  ] as const
  // A tab counts as open only if the pane itself is open too; the selected tab alone does not say
  // so.
  const button = (tab: SidePaneTab) => ({ isOpen: pane.open && pane.tab === tab, onToggle: () => pane.toggle(tab) })
  // Given after the spread of `button('changes')`, so it replaces that `onToggle`. Opening goes
  // through `changes.open` to set the scope to uncommitted changes; if another tab is showing,
  // this opens the changes instead of closing the pane.
  const toggleChanges = (): void => (button('changes').isOpen ? pane.close() : changes.open({ scope: 'uncommitted' }))
  return (
    <main className={styles['body']} style={userBubbleStyle(undefined, 'group')}>
      <MessageSceneContext value={scene}>
        <MessageStateContext value={state}>
          <FilePreviewContext value={preview.open}>
            <GroupLinkContext value={link}>
              <SplitPane
                label={t('sidePane.edge')}
                size={widths[breadth]}
                onSizeChange={(width = paneWidths[breadth]) => setWidths({ ...widths, [breadth]: width })}
                pane={
                  panel.member ? <BotPanel key={panel.member.id} bot={panel.member} />
                  : panel.isOpen ? <GroupPanel group={group} members={members} conversationId={conversationId} close={panel.close} />
                  : pane.open && <SidePane pane={pane} slots={slots} />
                }
              >
                <div ref={screen} className={styles['screen']}>
                  <GroupHeader
                    group={group}
                    members={members}
                    chat={chat}
                    work={work}
                    panel={panel}
                    catalog={catalog}
                    isHistory={isHistory}
                    readOnly={readOnly}
                    folders={
                      <FolderPicker
                        model={isNew ? draft.model : current}
                        openRequest={folderRequest}
                        disabled={!chat.controller || readOnly}
                        footer={!isNew && (
                          <>
                            <ProjectMemoryFolderMenu model={current} />
                            <AutoCheckFolderMenu botIds={members.map(({ id }) => id)} conversationId={conversationId} nameOf={nameOf} />
                          </>
                        )}
                      />
                    }
                  >
                    {!isNew && !readOnly && <ChangesButton target={place} {...button('changes')} onToggle={toggleChanges} />}
                    {!isNew && !isHistory && <GroupTasksButton group={group} {...button('tasks')} />}
                    <PreviewButton count={preview.count} {...button('preview')} />
                  </GroupHeader>
                  <MessageActionsProvider draftKey={draftKey}>
                    <ChangesLinkContext value={changes.open}>
                      <GroupConversation group={group} members={members} chat={chat} notices={notices} live={live} write={write} />
                    </ChangesLinkContext>
                    {readOnly ? (
                      <p role="status" className={styles['notice']}>
                        {t(isHistory ? 'group.topicLinkedHistory' : 'group.topicReadonly')}
                        {isHistory && <Button variant="ghost" onClick={() => navigate({ name: 'chat', groupId })}>{t('group.currentTopic')}</Button>}
                      </p>
                    ) : (
                      <GroupComposer
                        group={group}
                        members={members}
                        chat={chat}
                        notices={notices}
                        draftKey={draftKey}
                        catalog={catalog}
                        live={live}
                        isAtWork={work !== undefined}
                        waitingFor={asking && nameOf(asking)}
                        status={!isNew && <GroupStatus group={group} members={members} conversationId={conversationId} live={live} />}
                        controls={isNew && <NewTopicFolders {...draft} />}
                      />
                    )}
                  </MessageActionsProvider>
                </div>
              </SplitPane>
            </GroupLinkContext>
          </FilePreviewContext>
        </MessageStateContext>
      </MessageSceneContext>
    </main>
  )
}
