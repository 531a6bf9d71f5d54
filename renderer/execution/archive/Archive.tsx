/*
 * Shows archived plans and subtasks behind a toggle, and reads them when it is opened. Both lists
 * are fetched together, page by page, and kept in one state object with the cursors for their
 * earlier entries. A change event for the conversation, a retry or a new peer starts the reading
 * over from the first page. Older pages are joined on at the person's request until one list
 * reaches its bound.
 */
import { useEffect, useState } from 'react'

import type { ArchivedPlan } from '#contract/execution/collectionMethods.ts'
import type { ExecutionScope } from '#contract/execution/limits.ts'
import type { TaskSummary } from '#contract/execution/task.ts'

import { requirePeer, useRpc, useRpcEvent } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Toggle } from '../../evidence/Toggle.tsx'
import { Button } from '../../kit/Button.tsx'
import { Disclosure } from '../../kit/Disclosure.tsx'
import { useT } from '../../kit/texts.ts'
import { stepsDone } from '../plan/progress.ts'
import { TaskDetails } from '../tasks/TaskDetails.tsx'
import styles from './archive.module.css'
import { EntryMenu } from './EntryMenu.tsx'

/**
 * Entries asked for per list and request.
 */
const PAGE = 25
/**
 * Bound for each list on its own, reached after four full pages of 25.
 */
const MAX_ENTRIES = 100
const LIMIT_MS = 10_000

export interface ArchiveProps {
  scope: ExecutionScope
  /** The Bot works by a plan, so that no other can be brought back. */
  hasPlan: boolean
}

/** The plans and subtasks that the person has put away. Nothing is read before it is opened. */
export function Archive(props: ArchiveProps) {
  const t = useT()
  // Closing unmounts the entries, which drops what was read and aborts a first-page request under
  // way; opening again reads afresh.
  const [isOpen, setOpen] = useState(false)
  return (
    <section className={styles['archive']}>
      <Toggle isOpen={isOpen} onToggle={() => setOpen(!isOpen)}>{t('execution.archive')}</Toggle>
      {isOpen && <Entries {...props} />}
    </section>
  )
}

/**
 * Both lists and their cursors, replaced as a whole. A null cursor means that this list has
 * nothing earlier. The identity of the object also tells readEarlier whether the lists were begun
 * anew.
 */
interface Pages {
  plans: readonly ArchivedPlan[]
  tasks: readonly TaskSummary[]
  earlierPlans: string | null
  earlierTasks: string | null
}

function Entries({ scope: { botId, conversationId }, hasPlan }: ArchiveProps) {
  const t = useT()
  const { peer } = useRpc()
  // Undefined until the first reading succeeds, which sets "not read yet" apart from "read and
  // empty".
  const [pages, setPages] = useState<Pages>()
  const [failed, setFailed] = useState(false)
  // Its value is shown nowhere; counting it up makes the effect below run again.
  const [round, setRound] = useState(0)
  const reload = (): void => setRound((now) => now + 1)
  const { busy, error, run } = useAction()
  useRpcEvent('execution.collection.changed', (changed) => {
    // The event can concern other conversations too, so both ids are compared before reading.
    if (changed.botId === botId && changed.conversationId === conversationId) reload()
  })
  // Each run owns one request, and the cleanup aborts it, so that an older answer can't overwrite
  // the lists of a newer round or another conversation.
  useEffect(() => {
    const request = new AbortController()
    const { signal } = request
    const read = async (): Promise<void> => {
      const [scope, limits] = [{ botId, conversationId, limit: PAGE }, { signal, timeoutMs: LIMIT_MS }]
      try {
        // Both have to succeed: if one fails, neither list is replaced, and the two on screen stay
        // from the same round.
        const [plans, tasks] = await Promise.all([
          requirePeer(peer).call('execution.plans.archived', scope, limits),
          requirePeer(peer).call('execution.tasks.list', { ...scope, archived: true }, limits),
        ])
        if (signal.aborted) return
        // Puts the first pages in place of everything. Someone who had read 75 entries is back at
        // 25 after a change and can read the older ones again.
        setPages({ plans: plans.items, tasks: tasks.items, earlierPlans: plans.nextBefore, earlierTasks: tasks.nextBefore })
        setFailed(false)
      } catch {
        // An aborted request is no failure to show. The pages already read stay, with the notice
        // above them.
        if (!signal.aborted) setFailed(true)
      }
    }
    void read()
    return () => request.abort()
  }, [peer, botId, conversationId, round])

  if (!pages) return failed ? <Failure retry={reload} /> : <p role="status" className={styles['hint']}>{t('common.loading')}</p>
  const { plans, tasks, earlierPlans, earlierTasks } = pages
  const scope = { botId, conversationId, limit: PAGE }
  // Asks just for the list that still has a cursor; the other one gets undefined, adds nothing and
  // keeps its null cursor. The result is taken if the state is still the very object this call
  // started from, because cursors of an old round don't fit new lists.
  const readEarlier = async (): Promise<void> => {
    const more = await run(async (signal) => {
      const [client, limits] = [requirePeer(peer), { signal, timeoutMs: LIMIT_MS }]
      const [olderPlans, olderTasks] = await Promise.all([
        earlierPlans === null ? undefined : client.call('execution.plans.archived', { ...scope, before: earlierPlans }, limits),
        earlierTasks === null ? undefined : client.call('execution.tasks.list', { ...scope, archived: true, before: earlierTasks }, limits),
      ])
      return { olderPlans, olderTasks }
    })
    // A change meanwhile has begun the lists anew.
    if (more) setPages((now) => (now === pages ? {
      plans: joined(plans, more.olderPlans?.items), tasks: joined(tasks, more.olderTasks?.items),
      earlierPlans: more.olderPlans?.nextBefore ?? null, earlierTasks: more.olderTasks?.nextBefore ?? null,
    } : now))
  }
  // One full list ends the reading for both: with 100 plans and 3 subtasks the button gives way to
  // the note about the bound.
  const isFull = plans.length >= MAX_ENTRIES || tasks.length >= MAX_ENTRIES
  return (
    <>
      {failed && <Failure retry={reload} />}
      {plans.length === 0 && tasks.length === 0 && <p className={styles['hint']}>{t('execution.archiveEmpty')}</p>}
      <ul>
        {plans.map((plan) => (
          <li key={plan.id} className={styles['entry']}>
            <Disclosure title={`${plan.goal || t('agentWork.planTitle')} · ${t('execution.progress', { done: stepsDone(plan), total: plan.items.length })}`}>
              <ol>{plan.items.map(({ id, title, status }) => <li key={id}>{title} <small>{t(`execution.${status}`)}</small></li>)}</ol>
            </Disclosure>
            <EntryMenu isArchived isPlaceTaken={hasPlan} entry={{ botId, conversationId, kind: 'plan', id: plan.id, expectedVersion: plan.version }} />
          </li>
        ))}
        {tasks.map((task) => (
          <li key={task.id} className={styles['entry']}>
            <Disclosure title={`${task.title} · ${t(`execution.task.${task.status}`)}`}><TaskDetails task={task} /></Disclosure>
            <EntryMenu isArchived entry={{ botId, conversationId, kind: 'task', id: task.id, expectedVersion: task.version }} />
          </li>
        ))}
      </ul>
      {error && <p role="alert" className={styles['hint']}>{t(error)}</p>}
      {!isFull && (earlierPlans !== null || earlierTasks !== null) && <Button variant="ghost" loading={busy} onClick={() => void readEarlier()}>{t('execution.older')}</Button>}
      {isFull && <p className={styles['hint']}>{t('execution.archiveBound')}</p>}
    </>
  )
}

function Failure({ retry }: { retry: () => void }) {
  const t = useT()
  return <p role="alert" className={styles['hint']}>{t('execution.readError')} <Button variant="ghost" onClick={retry}>{t('common.retry')}</Button></p>
}

/**
 * Appends the entries whose id isn't known yet, so a and b joined with b and c give a, b, c, and
 * the list keys stay unique. The known copy wins over the newer one. Without a further page the
 * list stays as it is, and what goes beyond 100 is cut from the end.
 */
const joined = <Entry extends { id: string }>(known: readonly Entry[], more: readonly Entry[] = []): Entry[] =>
  [...known, ...more.filter(({ id }) => !known.some((entry) => entry.id === id))].slice(0, MAX_ENTRIES)
