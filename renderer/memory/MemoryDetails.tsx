/*
 * Reads the details of one memory through the peer and shows its sources and its earlier versions.
 * The history comes in pages: the button for more sets before to the last version shown, which
 * runs the effect again, and the answer is joined to what is known. Retrying goes through the same
 * effect.
 */
import { useEffect, useState } from 'react'

import type { MemoryOwner } from '#contract/memory/memory.ts'
import { MEMORY_HISTORY_PAGE, type MemoryDetails as Details } from '#contract/memory/methods.ts'

import { isDisconnected, useRpc } from '../base/rpc.ts'
import { messageDateTime } from '../common/timeLabels.ts'
import { Button } from '../kit/Button.tsx'
import { useTexts } from '../kit/texts.ts'
import styles from './memory.module.css'

/** Where a memory came from, and what it said before. */
export function MemoryDetails({ owner: { scope, ownerId }, id }: { owner: MemoryOwner; id: string }) {
  const { t, language } = useTexts()
  const { peer } = useRpc()
  // Undefined asks for the first page; a number is the version that the next page continues from.
  const [before, setBefore] = useState<number>()
  const [known, setKnown] = useState<Details>()
  const [failed, setFailed] = useState(false)
  // Its value is never sent. Raising it only makes the effect run again with the same request.
  const [attempt, setAttempt] = useState(0)
  useEffect(() => {
    if (!peer) return
    // Each run has a controller of its own, which the cleanup aborts when the memory, the page or
    // the peer changes. A call that fails because of that, or because the connection was lost, is
    // not shown as a failure.
    const reading = new AbortController()
    const { signal } = reading
    peer.call('memory.details', { scope, ownerId, id, before }, { signal }).then(
      (page) => {
        setFailed(false)
        // A first page replaces everything. With versions 9 to 5 shown and before at 5, those stay
        // and 4 to 1 are added. Should the same page be read again, the filter first drops the 4
        // to 1 from last time, so no version appears twice. This relies on the newest coming
        // first.
        setKnown((now) => (before !== undefined && now ? { ...now, history: [...now.history.filter(({ version }) => version >= before), ...page.history] } : page))
      },
      (failure: unknown) => signal.aborted || isDisconnected(failure) || setFailed(true),
    )
    return () => reading.abort()
  }, [peer, scope, ownerId, id, before, attempt])

  const timeOf = (at: string | null): string => (at ? messageDateTime(new Date(at), language) : '—')
  const { sources = [], history = [] } = known ?? {}
  // A last page that came back full suggests that there are older versions. If a page held 20, a
  // history of 20 would offer more and one of 27 would not.
  const mayHaveMore = history.length > 0 && history.length % MEMORY_HISTORY_PAGE === 0
  return (
    <div className={styles['details']}>
      {sources.map(({ key, botName, conversationTitle, createdAt }) => (
        <p key={key}>
          {!botName
            ? t('memorySettings.sourceManual', { date: timeOf(createdAt) })
            : conversationTitle === null
              ? t('memorySettings.sourceGone', { bot: botName })
              : t('memorySettings.source', { bot: botName, conversation: conversationTitle || '…', date: timeOf(createdAt) })}
        </p>
      ))}
      {history.length > 1 && (
        <ol aria-label={t('memorySettings.history')}>
          {history.map(({ version, text, category, archivedAt, changedAt, baseline }) => (
            <li key={version}>
              <small>
                {[timeOf(changedAt), t(`workspace.category.${category ?? 'other'}`), archivedAt && t('memorySettings.archived'), baseline && t('memorySettings.baseline')]
                  .filter(Boolean)
                  .join(' · ')}
              </small>
              <p>{text}</p>
            </li>
          ))}
        </ol>
      )}
      {!known && !failed && <p role="status">{t('common.loading')}</p>}
      {failed && (
        <p role="alert" className={styles['problem']}>
          {t('memorySettings.failed')}
          <Button variant="ghost" onClick={() => setAttempt(attempt + 1)}>{t('common.retry')}</Button>
        </p>
      )}
      {mayHaveMore && <Button variant="pill" onClick={() => setBefore(history.at(-1)?.version)}>{t('memorySettings.more')}</Button>}
    </div>
  )
}
