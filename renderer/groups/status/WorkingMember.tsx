/*
 * Draws a list item for one run: the bot's avatar and name, a text for what it does now, and a
 * button that aborts the run. The run's state comes in as a prop, while the finer activity text is
 * picked out of a live store by run id. Queued and waiting runs have fixed texts that take
 * precedence over that activity.
 */
import type { ReactNode } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import type { Translator } from '#contract/text/translator.ts'

import type { LiveRun } from '../../base/liveWork.ts'
import { requirePeer, useRpc } from '../../base/rpc.ts'
import { type Readable, useStore } from '../../base/stores/store.ts'
import { useAction } from '../../common/useAction.ts'
import { BotAvatar } from '../../kit/Avatar.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { type ActivityWords, runActivityText } from '../../wording/runActivity.ts'
import { type MembersActivityState, noMembers } from '../activity/membersActivity.ts'
import { useGroupLink } from '../link.ts'
import styles from './GroupStatus.module.css'

export interface WorkingMemberProps {
  runId: string
  /**
   * Undefined when no bot is known for the run; the row then shows the general word for a member
   * as its name.
   */
  bot: Bot | undefined
  state: LiveRun['state']
  /** The thread of its task, unless it works in the conversation on the screen. */
  threadId: string | undefined
  /**
   * Without a store the row reads `noMembers` instead, so that useStore can be called on each
   * render.
   */
  live: Readable<MembersActivityState> | undefined
}

/** One member at work, what it does at this moment, and the way to stop it. */
export function WorkingMember({ runId, bot, state, threadId, live }: WorkingMemberProps) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, run } = useAction()
  // Can be absent, in which case the activity is plain text even for a run that has a thread.
  const { openTasks } = useGroupLink()
  // Matched by run and not by bot, so the text belongs to this very run. With no match it is
  // undefined, and the row says that the run is running, or that it is in a task when there is a
  // thread id.
  const activity = useStore(live ?? noMembers, ({ members }) => members.find(({ runActivity }) => runActivity?.runId === runId)?.runActivity)
  const name = bot?.name ?? t('group.member')
  return (
    <li className={styles['member']} data-state={state}>
      <BotAvatar bot={bot} unknown size={20} label="" state={state === 'waiting' ? 'waiting' : state === 'queued' ? 'idle' : 'working'} />
      <span className={styles['name']} title={name}>{name}</span>
      <Now onOpen={openTasks && threadId !== undefined ? () => openTasks(threadId) : undefined}>
        {state === 'queued' ? t('group.runQueued') : state === 'waiting' ? t('approval.pending') : activity ? runActivityText(activity, activity.startedAt, t, wordsOf(t)) : t(threadId === undefined ? 'group.runRunning' : 'group.runInTask')}
      </Now>
      <button
        type="button"
        aria-label={t('group.stopMember', { name })}
        title={t('chat.stop')}
        disabled={busy || !peer || state === 'stopping'}
        onClick={() => void run((signal) => requirePeer(peer).call('chat.abort', { runId }, { signal }))}
      >
        <Icon name="stop" size={10} fill="currentColor" />
      </button>
    </li>
  )
}

/** Leads to the task that the member is at. */
const Now = ({ onOpen, children }: { onOpen: (() => void) | undefined; children: ReactNode }) =>
  onOpen ? <button type="button" className={styles['now']} onClick={onOpen}>{children}</button> : <span className={styles['now']}>{children}</span>

/** Without the seconds, with which all would move all the time. */
const wordsOf = (t: Translator): ActivityWords => ({
  // A queued run or one with a pending approval never gets here, as the row handles those states
  // first; so this waiting reads as plain running.
  waiting: () => t('group.runRunning'),
  // The tool's name alone stands for both preparing and executing it.
  preparing: (tool) => tool,
  executing: (tool) => tool,
  generatingImage: () => t('group.runImage'),
})
