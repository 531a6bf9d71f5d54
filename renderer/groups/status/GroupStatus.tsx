/*
 * Shows whether a group is paused, at its round limit or at work, and lets the person pause it or
 * have it go on. Runs and open requests come from the workspace, the rounds from `useGroupCycle`.
 * The buttons all go through `change`, which makes one call and then reads the cycle again. Of the
 * three messages at the top one is chosen: a pause goes before the limit, and the limit before the
 * plan's step.
 */
import type { Bot } from '#contract/bots/bot.ts'
import { type Group, nextGroupRoundLimit } from '#contract/groups/group.ts'
import { RpcError } from '#contract/rpc/errors.ts'

import { type BrainPeer, requirePeer, useRpc } from '../../base/rpc.ts'
import { useWorkspace } from '../../base/workspace.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import type { MembersActivity } from '../activity/membersActivity.ts'
import styles from './GroupStatus.module.css'
import { PlanStep } from './PlanStep.tsx'
import { useGroupCycle } from './useGroupCycle.ts'
import { WorkingMember } from './WorkingMember.tsx'

const LIMIT_MS = 30_000

export interface GroupStatusProps {
  group: Group
  members: readonly Bot[]
  /**
   * Compared with the place of each run; where they differ, `WorkingMember` gets the other place
   * as its `threadId`.
   */
  conversationId: string | undefined
  live: MembersActivity | undefined
}

/** Above the field: who works at what, and why nobody does although there is something to do. */
export function GroupStatus({ group, members, conversationId, live }: GroupStatusProps) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const { id: groupId, paused, autoRoundLimit } = group
  const { runs, requests } = useWorkspace((workspace) => ({ runs: workspace.runs, requests: workspace.requests }))
  // The runs that have an open request. They are shown as waiting, whatever state the run itself
  // tells.
  const asking = new Set(Array.from(requests.values(), ({ runId }) => runId))
  // Takes the runs of the whole group, those in its other conversations too.
  const working = [...runs].filter(([, { groupId: of }]) => of === groupId)
  const { data: cycle, again } = useGroupCycle(groupId)
  // Undefined during a pause even when the limit is reached, which hides both buttons for the
  // limit until the pause is over.
  const limitId = paused || !cycle?.limited ? undefined : cycle.roundLimitId
  // Can be undefined; then only the button that leaves the limit as it is remains.
  const raised = nextGroupRoundLimit(autoRoundLimit)

  // A stale round limit has a text of its own, and any other failure is told as not saved. The
  // cycle is read again afterwards, because the call may have changed it.
  const change = (operation: (brain: BrainPeer, signal: AbortSignal) => Promise<unknown>): void =>
    void run((signal) => operation(requirePeer(peer), signal), (failure) =>
      failure instanceof RpcError && failure.message === 'group_rounds_stale' ? 'group.roundsContinueStale' : 'group.saveFailed',
    ).then(again)
  const pause = (): void => change((brain, signal) => brain.call('groups.update', { groupId, paused: !paused }, { signal, timeoutMs: LIMIT_MS }))
  // Returns the click handler, so it is called while rendering. With a limit of 10 that can be
  // raised to 20, `goOn(20)` sends 10 as expected and 20 as the new limit; `goOn()` sends the 10
  // alone and leaves the key for a new limit out.
  const goOn = (limit?: number) => (): void =>
    change((brain, signal) =>
      brain.call(
        'groups.rounds.continue',
        { groupId, roundLimitId: limitId ?? '', expectedLimit: autoRoundLimit, ...(limit !== undefined && { autoRoundLimit: limit }) },
        { signal, timeoutMs: LIMIT_MS },
      ),
    )
  // Stands below the hooks, which must run in the same order at each render. An error keeps the
  // section open, or a failed call could vanish untold when nobody works. A cycle that is not
  // loaded yet counts as not limited.
  if (working.length === 0 && !paused && !cycle?.limited && !error) return null
  // In the last row the count of rounds needs a group that is not paused, is below its limit and
  // has had a round. At the limit the pause button gives way to those for going on, but a paused
  // group always keeps it, as its way to continue.
  return (
    <section aria-label={t('group.status')} className={styles['status']}>
      {paused ? (
        <p role="status"><Icon name="pause" size={14} /> {t('group.paused')}</p>
      ) : cycle?.limited ? (
        <p role="status"><Icon name="pause" size={14} /> {t('group.roundsReached', { rounds: cycle.rounds })}</p>
      ) : (
        <PlanStep groupId={groupId} members={members} />
      )}
      {working.length > 0 && (
        <ul className={styles['members']}>
          {working.map(([runId, { botId, state, conversationId: place }]) => (
            <WorkingMember
              key={runId}
              runId={runId}
              bot={members.find(({ id }) => id === botId)}
              state={asking.has(runId) ? 'waiting' : state}
              threadId={place === conversationId ? undefined : place}
              live={live}
            />
          ))}
        </ul>
      )}
      <div className={styles['end']}>
        {!paused && cycle !== undefined && !cycle.limited && cycle.rounds > 0 && (
          <span className={styles['rounds']} title={t('group.roundsHint', { limit: autoRoundLimit })}>{t('group.rounds', { rounds: cycle.rounds, limit: autoRoundLimit })}</span>
        )}
        {limitId !== undefined && (
          <>
            {raised !== undefined && <Button variant="ghost" disabled={busy || !peer} onClick={goOn(raised)}>{t('group.roundsRaise', { limit: raised })}</Button>}
            <Button variant="secondary" disabled={busy || !peer} onClick={goOn()}>{t('group.roundsReset')}</Button>
          </>
        )}
        {(paused || !cycle?.limited) && (
          <Button variant={paused ? 'secondary' : 'ghost'} disabled={busy || !peer} onClick={pause}>
            <Icon name={paused ? 'play' : 'pause'} size={14} />
            {t(paused ? 'group.bar.continue' : 'group.bar.pause')}
          </Button>
        )}
      </div>
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </section>
  )
}
