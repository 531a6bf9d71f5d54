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
import type { MembersActivityState } from '../activity/membersActivity.ts'
import styles from './GroupStatus.module.css'

export interface WorkingMemberProps {
  runId: string
  bot: Bot | undefined
  state: LiveRun['state']
  /** In the conversation on the screen, and not in the thread of a task. */
  isHere: boolean
  live: Readable<MembersActivityState> | undefined
}

const nobody: MembersActivityState = { members: [], error: false }
const noMembers = { getSnapshot: () => nobody, subscribe: () => () => {} }

/** One member at work, what it does at this moment, and the way to stop it. */
export function WorkingMember({ runId, bot, state, isHere, live }: WorkingMemberProps) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, run } = useAction()
  const activity = useStore(live ?? noMembers, ({ members }) => members.find(({ runActivity }) => runActivity?.runId === runId)?.runActivity)
  const name = bot?.name ?? t('group.member')
  return (
    <li className={styles['member']} data-state={state}>
      <BotAvatar bot={bot} unknown size={20} label="" state={state === 'waiting' ? 'waiting' : state === 'queued' ? 'idle' : 'working'} />
      <span className={styles['name']} title={name}>{name}</span>
      <span className={styles['now']}>
        {state === 'queued' ? t('group.runQueued') : state === 'waiting' ? t('approval.pending') : activity ? runActivityText(activity, activity.startedAt, t, wordsOf(t)) : t(isHere ? 'group.runRunning' : 'group.runInTask')}
      </span>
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

/** Without the seconds, with which all would move all the time. */
const wordsOf = (t: Translator): ActivityWords => ({
  waiting: () => t('group.runRunning'),
  preparing: (tool) => tool,
  executing: (tool) => tool,
  generatingImage: () => t('group.runImage'),
})
