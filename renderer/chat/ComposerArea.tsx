/*
 * Renders everything below the messages of a direct chat: problems and offers on top, the field
 * for writing at the bottom. It reads the state of the chat from source and acts through
 * controller, which can be undefined while the chat is not yet usable. Sending takes the draft out
 * of the shared drafts, hands it to the controller and puts it back if it was not accepted. The
 * kind and category of the Bot decide which commands, modes and ways of adding a message are
 * offered.
 */
import { useContext, useMemo } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { ChatAdditionMode } from '#contract/chat/additions.ts'
import type { ChatNotice } from '#contract/notices/notice.ts'

import { useStore } from '../base/stores/store.ts'
import { directDraftKey, useComposerDrafts } from '../common/composerDrafts.ts'
import type { Catalog } from '../common/useCatalog.ts'
import { Composer } from '../composer/Composer.tsx'
import { ContinuationPrompt } from '../execution/continuations/ContinuationPrompt.tsx'
import { ExecutionPanel } from '../execution/ExecutionPanel.tsx'
import type { TopicExecution } from '../execution/topicExecution.ts'
import { Button } from '../kit/Button.tsx'
import { CloseButton } from '../kit/CloseButton.tsx'
import { useT } from '../kit/texts.ts'
import { MemoryNoticesContext } from '../memory/notices/useMemoryNotices.ts'
import { useMessageScene } from '../messages/scene.ts'
import { useMessageActions } from './actions/MessageActions.ts'
import { SelectionBar } from './actions/SelectionBar.tsx'
import styles from './ComposerArea.module.css'
import { CompactionOffer } from './compaction/CompactionOffer.tsx'
import { useCompaction } from './compaction/useCompaction.ts'
import { NewTopicFolders } from './folders/NewTopicFolders.tsx'
import type { ChatFolders } from './folders/useChatFolders.ts'
import { noActivity } from '../activity/noActivity.ts'
import { MemoryProblem } from './MemoryProblem.tsx'
import { Problem } from './Problem.tsx'
import { requestErrorText } from './requestErrorText.ts'
import type { Chat } from './session/useChat.ts'
import { StuckRun } from './StuckRun.tsx'
import { useChosenModel } from './useChosenModel.ts'
import { useModeControl } from './useModeControl.ts'
import { useRetryDraft } from './useRetryDraft.ts'
import { useSettledDraft } from './useSettledDraft.ts'
import { useSuggestedReply } from './useSuggestedReply.ts'

export interface ComposerAreaProps {
  bot: Bot
  chat: Chat
  notices: readonly ChatNotice[]
  draftKey: string
  catalog: Catalog
  /** The Bot waits for an answer: what is sent meanwhile comes after it. */
  isWaiting: boolean
  /** What a new topic will work in. */
  folders?: ChatFolders | undefined
  execution: TopicExecution | undefined
  /** Shows all of what the Bot is at. */
  onOpenTasks: () => void
}

/** An agent can't take anything in the middle of its turn, and a picture is made in one go. */
const LATER: readonly ChatAdditionMode[] = ['followUp']

/** What can be done next in a conversation: above all, write. */
export function ComposerArea({ bot, chat, notices, draftKey, catalog, isWaiting, folders, execution, onOpenTasks }: ComposerAreaProps) {
  const { source, controller } = chat
  const t = useT()
  const drafts = useComposerDrafts()
  const memories = useContext(MemoryNoticesContext)
  const selection = useMessageActions()?.selection
  const { openModels, live } = useMessageScene()
  // Hooks can't be called conditionally, so noActivity stands in for a missing live store.
  const requestsFailed = useStore(live ?? noActivity, ({ error }) => error)
  const { topic, isRead, runId, requestError, stopError } = useStore(source, (chat) => ({
    topic: chat.topic,
    isRead: chat.historyReady,
    runId: chat.runId,
    requestError: chat.requestError,
    stopError: chat.stopError,
  }))
  const readRetryDraft = useRetryDraft(bot.id, chat, draftKey)
  useSettledDraft(draftKey, source)
  // The mode also decides below whether commands are read-only, which holds for 'plan'.
  const mode = useModeControl(chat, execution)
  const nextReply = useSuggestedReply(source, notices, execution)
  const hasCommands = bot.kind !== 'agent' && bot.category !== 'image'
  const readOnly = mode.mode === 'plan'
  // Keeps the same object between renders until the Bot's id or name, or readOnly, changes. Agents
  // and image Bots get undefined, hence no commands.
  const commands = useMemo(() => (hasCommands ? { owners: [{ id: bot.id, name: bot.name }], readOnly } : undefined), [hasCommands, bot.id, bot.name, readOnly])
  const takesLater = bot.kind === 'agent' || bot.category === 'image'
  // Without an addition, agents and image Bots use 'followUp' and the others 'steer'. The
  // controller may still be given 'queue' instead: for image Bots in every case, and for others
  // while an answer is awaited. So an agent sends 'followUp' normally and 'queue' when isWaiting
  // is true.
  const send = async (addition: ChatAdditionMode = takesLater ? 'followUp' : 'steer'): Promise<void> => {
    // Whatever is taken here has to be given back on failure, or the user's text and attachments
    // would be lost.
    const outgoing = drafts.take(draftKey)
    // Only a truthy result counts as sent. A missing controller yields undefined and so also leads
    // to giving the draft back.
    if (await controller?.send(outgoing, isWaiting || bot.category === 'image' ? 'queue' : addition)) return
    // A message before it may have begun the topic meanwhile.
    const begun = controller?.getSnapshot().conversationId
    // A new topic may have received its conversationId during the await, and the field then reads
    // the draft of that topic. Under the old draftKey the returned text would not show up there.
    // If no topic has begun, the key stays as it was.
    drafts.giveBack(begun === undefined ? draftKey : directDraftKey(bot.id, begun), outgoing)
  }
  const model = useChosenModel(bot, topic)
  const compaction = useCompaction(bot, chat, model)
  // With no model chosen nothing matches, known stays undefined and images are accepted below.
  const known = catalog.models.find(({ provider, id }) => provider === model?.provider && id === model.id)
  // While the catalog loads or has failed, its lists say nothing about what is set up, so no
  // missing model may be reported from them.
  const isCatalogKnown = !catalog.loading && !catalog.error
  // Here hasCommands serves to leave out agents and image Bots. For the rest, the provider of the
  // chosen model must be listed as configured. A provider that is listed with configured false, or
  // a model that is undefined, both make this true.
  const hasNoModel = isCatalogKnown && hasCommands && !catalog.providers.some(({ id, configured }) => configured && id === model?.provider)
  // These are the request errors for which the error box gets a button to change the model. When
  // this is true, the separate box about a missing model is held back, so that the user does not
  // see two boxes with the same way out.
  const needsOtherModel = requestError && ['no_model', 'quota_exhausted', 'image_unsupported', 'scanned_pdf_unsupported'].includes(requestError.code)
  return (
    <footer className={styles['area']}>
      <StuckRun botId={bot.id} />
      {selection && <SelectionBar selection={selection} nameOf={() => bot.name} />}
      {(requestError || stopError) && (
        <Problem>
          <p>{requestError ? requestErrorText(requestError.code, bot.name, t) : t('chat.stopError')}</p>
          {needsOtherModel && <Button variant="ghost" onClick={openModels}>{t('chat.changeModel')}</Button>}
          <CloseButton label={t('workspace.close')} onClick={controller?.dismissError} />
        </Problem>
      )}
      {hasNoModel && !needsOtherModel && (
        <Problem>
          <p>{t('chat.noModel', { name: bot.name })}</p>
          <Button variant="ghost" onClick={openModels}>{t('chat.goToSettings')}</Button>
        </Problem>
      )}
      {isRead && requestsFailed && (
        <Problem>
          <p>{t('approval.loadError', { name: bot.name })}</p>
          <Button variant="ghost" onClick={() => void live?.refresh().catch(() => {})}>{t('common.retry')}</Button>
        </Problem>
      )}
      {memories && <MemoryProblem notices={memories} />}
      {topic !== null && compaction.offer && (
        <CompactionOffer key={compaction.offer.conversationId} offer={compaction.offer} disabled={runId !== undefined || isWaiting} />
      )}
      {readRetryDraft && (
        <Problem>
          <p>{t('messages.retryDraftFailed')}</p>
          <Button variant="ghost" onClick={readRetryDraft}>{t('common.retry')}</Button>
        </Problem>
      )}
      {execution && topic !== null && <ContinuationPrompt conversationId={execution.scope.conversationId} />}
      {execution && topic !== null && <ExecutionPanel execution={execution} onOpen={onOpenTasks} />}
      {topic === null ? (
        <p className={styles['locked']}>{t('chat.topicUnavailable')}</p>
      ) : (
        <Composer
          name={bot.name}
          draftKey={draftKey}
          conversation={source}
          // Of a model that nobody knows the provider decides.
          acceptsImages={bot.category === 'image' || (known?.input.includes('image') ?? true)}
          running={runId !== undefined}
          additionModes={takesLater ? LATER : undefined}
          // Before that nobody knows which topic it belongs to.
          ready={controller !== undefined && isRead}
          mode={bot.category === 'image' ? undefined : mode}
          commands={commands}
          nextReply={nextReply}
          onSend={(addition) => void send(addition)}
          onStop={() => void controller?.abort()}
          onOrganize={compaction.request}
          hint={isWaiting ? t('chat.additionWaiting', { name: bot.name }) : undefined}
          openModels={openModels}
          controls={folders?.model && <NewTopicFolders model={folders.model} inherit={folders.inherit} />}
        />
      )}
    </footer>
  )
}
