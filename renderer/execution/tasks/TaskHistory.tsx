/*
 * Shows the messages of a task page by page, with the tool calls of each reply. Opening the fold
 * mounts History, which reads the newest page and reads it again when the version changes; earlier
 * pages come on request. Both kinds of page go through joined, which removes duplicates, sorts by
 * time and id and cuts to the limit. Closing the fold drops what was read.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import type { Message } from '#contract/chat/message.ts'
import { toolNameKey } from '#contract/tools/names.ts'
import type { ToolCallRecord } from '#contract/tools/toolCall.ts'

import { useRpc } from '../../base/rpc.ts'
import { compareText } from '../../common/compareText.ts'
import { useAction } from '../../common/useAction.ts'
import { Toggle } from '../../evidence/Toggle.tsx'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import { Markdown } from '../../markdown/Markdown.tsx'
import { RunLogButton } from '../../messages/log/RunLogViewer.tsx'
import { toolStatusKey } from '../../wording/toolSteps.ts'
import styles from './TaskDetails.module.css'

const PAGE = 25
/**
 * joined keeps the newest messages, so at the limit an earlier page would be cut off again at
 * once. That is why the button for earlier ones goes then: after 25, 50 and 75 messages it is
 * there, at 100 it isn't.
 */
const MAX_MESSAGES = 100
const LIMIT_MS = 10_000

export interface TaskHistoryProps {
  /** Another one means that there is more to read. */
  version: string | number
  /**
   * Without before it reads the newest page. nextBefore is the before of the next earlier page, or
   * null when there is none.
   */
  read: (page: { before?: string; limit: number }, options: { signal: AbortSignal; timeoutMs: number }) => Promise<{ messages: readonly Message[]; nextBefore: string | null }>
}

/** What was said to whoever works on a task and what it did, step by step. */
export function TaskHistory(history: TaskHistoryProps) {
  const t = useT()
  const [isOpen, setOpen] = useState(false)
  return (
    <div>
      <Toggle isOpen={isOpen} onToggle={() => setOpen(!isOpen)}>{t('execution.taskHistory')}</Toggle>
      {isOpen && <History {...history} />}
    </div>
  )
}

interface Pages {
  messages: readonly Message[]
  /**
   * Belongs to the oldest end of messages, so it changes only when that end does.
   */
  before: string | null
}

function History({ version, read: readPage }: TaskHistoryProps) {
  const t = useT()
  const { peer } = useRpc()
  const [pages, setPages] = useState<Pages>()
  const [failed, setFailed] = useState(false)
  // Raised by the retry button just to run the effect again.
  const [round, setRound] = useState(0)
  const { busy, error, run } = useAction()
  // The caller passes a new function with each render. As a dependency it would start a read every
  // time; this way the effect calls the latest one without depending on it.
  const readNewest = useEffectEvent(readPage)
  useEffect(() => {
    const request = new AbortController()
    const { signal } = request
    const read = async (): Promise<void> => {
      try {
        // With messages 1 to 25 known, an answer of 3 to 27 overlaps: the result is 1 to 27 and
        // before stays, as the old end is the same. An answer of 40 to 64 replaces both. In joined
        // the later argument wins for a shared id, so the fresh copy of a message takes the place
        // of the known one.
        const { messages, nextBefore } = await readNewest({ limit: PAGE }, { signal, timeoutMs: LIMIT_MS })
        if (signal.aborted) return
        setFailed(false)
        // Without a message in common, some between the two are missing: reading begins anew.
        setPages((now) => (now?.messages.some(({ id }) => messages.some((message) => message.id === id))
          ? { ...now, messages: joined(now.messages, messages) }
          : { messages: joined([], messages), before: nextBefore }))
      } catch {
        // An aborted read may reject as well, but that is no failure to show. After a real one the
        // messages read so far stay below the error.
        if (!signal.aborted) setFailed(true)
      }
    }
    void read()
    return () => request.abort()
  }, [peer, version, round])

  const readEarlier = async (before: string): Promise<void> => {
    const page = await run((signal) => readPage({ before, limit: PAGE }, { signal, timeoutMs: LIMIT_MS }))
    // The page fits only if before is still the one it was asked with. If a newer read has begun
    // the list anew in the meantime, the page is dropped, since it might not adjoin. Known
    // messages come second here, so their copies are kept.
    if (page) setPages((now) => (now?.before === before ? { messages: joined(page.messages, now.messages), before: page.nextBefore } : now))
  }
  return (
    <div className={styles['history']}>
      {failed && <p role="alert" className={styles['error']}>{t('execution.readError')} <Button variant="ghost" onClick={() => setRound(round + 1)}>{t('common.retry')}</Button></p>}
      {!pages && !failed && <p role="status">{t('common.loading')}</p>}
      {pages && typeof pages.before === 'string' && pages.messages.length < MAX_MESSAGES && (
        <Button variant="ghost" loading={busy} onClick={() => pages.before !== null && void readEarlier(pages.before)}>{t('execution.older')}</Button>
      )}
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
      {pages?.messages.length === 0 && <p>{t('execution.noHistory')}</p>}
      {pages?.messages.map((message) => <Entry key={message.id} message={message} />)}
    </div>
  )
}

/**
 * An error code goes before the status; an aborted message without a code gets the text for
 * 'aborted'.
 */
function Entry({ message: { role, content, errorCode, status, runId, tools = [] } }: { message: Message }) {
  const t = useT()
  return (
    <article>
      <h4>{t(role === 'user' ? 'execution.taskRequest' : 'execution.taskReply')}</h4>
      {(errorCode ?? (status === 'aborted' && 'aborted')) && <p className={styles['error']}>{t(`errors.${errorCode ?? 'aborted'}`)}</p>}
      {content && <Markdown text={content} />}
      {tools.length > 0 && <ul>{tools.map((step) => <Step key={step.id} step={step} runId={runId} />)}</ul>}
    </article>
  )
}

function Step({ step, runId }: { step: ToolCallRecord; runId: string | null }) {
  const t = useT()
  const { tool, toolCallId, summary, status, exitCode } = step
  // An empty summary falls back to the tool's name, which the log button then gets too.
  const command = summary || t(toolNameKey(tool))
  // Exit code 0 also offers the log, hence the comparison with null.
  return (
    <li>
      {command}
      {status !== 'done' && ` · ${t(toolStatusKey(step))}`}
      {exitCode !== null && runId !== null && <> <RunLogButton runId={runId} toolCallId={toolCallId} command={command} /></>}
    </li>
  )
}

/** The newest of them, in their order. */
const joined = (known: readonly Message[], more: readonly Message[]): Message[] =>
  [...new Map([...known, ...more].map((message) => [message.id, message])).values()]
    .sort((one, other) => compareText(one.createdAt, other.createdAt) || compareText(one.id, other.id))
    .slice(-MAX_MESSAGES)
