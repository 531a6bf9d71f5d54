/*
 * Draws the area where a person writes to a group, and settles whom a message reaches at the
 * moment it is sent. The draft lives in a shared store under draftKey: the rendered copy tells the
 * field whether there is work to add to, while send reads the store and the runs afresh.
 * Recipients are worked out first, then the draft is taken, then the controller sends it, and a
 * draft that did not go out is given back. Problems with the request, the recipients, the members'
 * requests and the mode stand above the field, each with its own button.
 */
import { type ReactNode, useMemo, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { ChatAdditionMode } from '#contract/chat/additions.ts'
import type { Group } from '#contract/groups/group.ts'
import type { ChatNotice } from '#contract/notices/notice.ts'

import { useNavigation } from '../../base/navigation.ts'
import { useStore } from '../../base/stores/store.ts'
import { useWorkspace, useWorkspaceSource } from '../../base/workspace.ts'
import { useMessageActions } from '../../chat/actions/MessageActions.ts'
import { SelectionBar } from '../../chat/actions/SelectionBar.tsx'
import styles from '../../chat/ComposerArea.module.css'
import { Problem } from '../../chat/Problem.tsx'
import { requestErrorText } from '../../chat/requestErrorText.ts'
import type { Chat } from '../../chat/session/useChat.ts'
import { useSettledDraft } from '../../chat/useSettledDraft.ts'
import { useSuggestedReply } from '../../chat/useSuggestedReply.ts'
import { groupDraftKey, useComposerDraft, useComposerDrafts } from '../../common/composerDrafts.ts'
import type { Catalog } from '../../common/useCatalog.ts'
import { Composer } from '../../composer/Composer.tsx'
import { Button } from '../../kit/Button.tsx'
import { CloseButton } from '../../kit/CloseButton.tsx'
import { useT } from '../../kit/texts.ts'
import { type MembersActivity, noMembers } from '../activity/membersActivity.ts'
import type { GroupController } from '../session/groupSession.ts'
import { recipientsOf } from './recipients.ts'
import { useGroupMode } from './useGroupMode.ts'

export interface GroupComposerProps {
  group: Group
  members: readonly Bot[]
  chat: Chat<GroupController>
  notices: readonly ChatNotice[]
  draftKey: string
  catalog: Catalog
  /**
   * Undefined while there is no brain; noMembers then stands in, so nothing is reported as failed.
   */
  live: MembersActivity | undefined
  /** The member that waits for an answer: what is sent meanwhile comes after it. */
  waitingFor: string | undefined
  /** Something goes on in the group, which is waited for first. */
  isAtWork: boolean
  /** Stands above the field. */
  status?: ReactNode
  /** Stands left below it. */
  controls?: ReactNode
}

/** Where a message to the group, or to some of its members, is written. */
export function GroupComposer(props: GroupComposerProps) {
  const { group, members, chat: { source, controller }, notices, draftKey, catalog, live, waitingFor, isAtWork, status, controls } = props
  const t = useT()
  const { openSettings } = useNavigation()
  const drafts = useComposerDrafts()
  const workspace = useWorkspaceSource()
  const selection = useMessageActions()?.selection
  // Set by send when the recipients can't be told apart, and cleared by the next attempt that
  // finds them or by closing the problem.
  const [isUnclear, setUnclear] = useState(false)
  const { isRead, conversationId, requestError } = useStore(source, ({ historyReady, conversationId: id, requestError: error }) => ({
    isRead: historyReady, conversationId: id, requestError: error,
  }))
  const mode = useGroupMode(group.id)
  const nextReply = useSuggestedReply(source, notices, undefined)
  const [draft] = useComposerDraft(draftKey)
  const { id: groupId, coordinatorBotId } = group
  // The part of the options that both calls of recipientsOf share; runs and mode are added by
  // each. With isWaiting set, recipientsOf leaves out the run, so the message goes by itself.
  const place = { groupId, conversationId, coordinatorBotId, members, isWaiting: waitingFor !== undefined }
  // The run that the draft would join if sent now. It is undefined when the draft names two
  // members, quotes a message, asks for help or is ambiguous, and the field is then not shown as
  // running, even if members are at work.
  const working = useWorkspace(({ runs }) => recipientsOf(draft, { ...place, runs, mode: 'steer' })?.run?.runId)
  useSettledDraft(draftKey, source)

  const send = async (addition: ChatAdditionMode = 'steer'): Promise<void> => {
    // Taken when sending and not from the last render, because a run may have ended or begun since
    // then.
    const { runs } = workspace.getSnapshot()
    const recipients = recipientsOf(drafts.read(draftKey), { ...place, runs, mode: addition })
    // Settled before the draft is taken: with unclear recipients the text stays in the field,
    // where the person can correct it.
    setUnclear(!recipients)
    if (!recipients) return
    // From here on the text is held only by this call, so a send that yields nothing, also for
    // want of a controller, must end in giveBack.
    const outgoing = drafts.take(draftKey)
    if (await controller?.send(outgoing, recipients)) return
    // A message before it may have begun the topic meanwhile.
    drafts.giveBack(groupDraftKey(groupId, controller?.getSnapshot().conversationId), outgoing)
  }
  // False until the mode is known, since useGroupMode answers 'execute' until then.
  const readOnly = mode.mode === 'plan'
  const { replyTo } = draft
  // Lists the members whose commands are offered, leaving out agents, image members and archived
  // ones. With members B, A, C and coordinator A the order is A, B, C; when a message of B is
  // quoted it is B alone. A quoted member that was left out gives an empty list.
  const commands = useMemo(() => {
    const owners = members.filter(({ kind, category, archivedAt }) => kind !== 'agent' && category !== 'image' && !archivedAt)
    const first = replyTo?.botId ?? coordinatorBotId
    const own = owners.filter(({ id }) => id === first)
    // Whoever is quoted is the one that answers.
    const offered = replyTo?.botId ? own : [...own, ...owners.filter(({ id }) => id !== first)]
    return { owners: offered.map(({ id, name }) => ({ id, name })), groupId, readOnly }
  }, [members, replyTo, coordinatorBotId, groupId, readOnly])
  // Stays the same object until the members or the coordinator change, so typing does not hand the
  // field a new one.
  const mentions = useMemo(() => ({ members, coordinatorBotId }), [members, coordinatorBotId])
  // One member that can take images is enough. A model the catalog doesn't list counts as able to,
  // so a catalog without entries does not block images; a listed model must name 'image' among its
  // inputs.
  const acceptsImages = members.some(
    ({ modelProvider, modelId }) => catalog.models.find(({ provider, id }) => provider === modelProvider && id === modelId)?.input.includes('image') ?? true,
  )
  const requestsFailed = useStore(live ?? noMembers, ({ error }) => error)
  // Falls back to the general word for a member when the id is absent or belongs to nobody in the
  // group.
  const nameOf = ({ botId }: { botId?: string | null | undefined }): string => members.find(({ id }) => id === botId)?.name ?? t('group.member')
  return (
    <footer className={styles['area']}>
      {selection && <SelectionBar selection={selection} nameOf={nameOf} />}
      {requestError && (
        <Problem>
          <p>{requestErrorText(requestError.code, group.name, t)}</p>
          <CloseButton label={t('workspace.close')} onClick={controller?.dismissError} />
        </Problem>
      )}
      {isUnclear && (
        <Problem>
          <p>{t('chat.groupAdditionTarget')}</p>
          <CloseButton label={t('workspace.close')} onClick={() => setUnclear(false)} />
        </Problem>
      )}
      {isRead && requestsFailed && (
        <Problem>
          <p>{t('approval.loadError', { name: group.name })}</p>
          <Button variant="ghost" onClick={() => void live?.refresh().catch(() => {})}>{t('common.retry')}</Button>
        </Problem>
      )}
      {mode.failed && (
        <Problem>
          <p>{t('group.modeFailed')}</p>
          <Button variant="ghost" onClick={mode.retry}>{t('common.retry')}</Button>
        </Problem>
      )}
      {status}
      <Composer
        name={group.name}
        draftKey={draftKey}
        conversation={source}
        acceptsImages={acceptsImages}
        running={working !== undefined}
        ready={controller !== undefined && isRead}
        mode={mode}
        commands={commands}
        mentions={mentions}
        nextReply={isAtWork ? undefined : nextReply}
        onSend={(addition) => void send(addition)}
        hint={waitingFor === undefined ? undefined : t('chat.additionWaiting', { name: waitingFor })}
        openModels={() => openSettings('models')}
        controls={controls}
      />
    </footer>
  )
}
