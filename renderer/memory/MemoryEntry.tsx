/*
 * Draws one memory as a pressable row with a line of facts and a menu, and its details underneath
 * on request. The row changes nothing itself: editing goes to the parent through `edit`, archiving
 * and deleting through `change`. Its own state is just whether the details are open.
 */
import { useState } from 'react'

import type { Memory, MemoryOwner } from '#contract/memory/memory.ts'
import type { MemoryChange, MemoryPage } from '#contract/memory/methods.ts'

import { listTime } from '../common/timeLabels.ts'
import { useToday } from '../common/useToday.ts'
import { MoreMenu } from '../kit/menu/MoreMenu.tsx'
import { useTexts } from '../kit/texts.ts'
import styles from './memory.module.css'
import { MemoryDetails } from './MemoryDetails.tsx'

/**
 * `presentation` may be absent from a page, so undefined is stripped before the type of one
 * element is taken.
 */
type Presentation = NonNullable<MemoryPage['presentation']>[number]

export interface MemoryEntryProps {
  memory: Memory
  owner: MemoryOwner
  presentation: Presentation | undefined
  /**
   * Blocks whatever alters the memory; the details can still be opened.
   */
  busy: boolean
  edit: () => void
  change: (change: MemoryChange) => Promise<boolean>
}

/** One thing that is remembered; pressing it changes it. */
export function MemoryEntry({ memory, owner, presentation, busy, edit, change }: MemoryEntryProps) {
  const { t } = useTexts()
  // The details are keyed by `updatedAt`, so a changed memory mounts them anew while they stay
  // open.
  const [detailed, setDetailed] = useState(false)
  const { id, text, archivedAt, updatedAt } = memory
  const facts = useFacts(memory, presentation)
  return (
    <div>
      <div className={styles['entry']}>
        <button type="button" aria-disabled={busy} className={styles['press']} onClick={() => !busy && edit()}>
          <span>{text}</span>
          <small>{facts}</small>
        </button>
        <MoreMenu
          label={t('memorySettings.actions')}
          entries={[
            { icon: 'edit', label: t('memorySettings.edit'), disabled: busy, onClick: edit },
            { icon: 'audit', label: t('memorySettings.details'), onClick: () => setDetailed(!detailed) },
            {
              icon: archivedAt ? 'refresh' : 'archive',
              label: t(archivedAt ? 'memorySettings.restore' : 'memorySettings.archive'),
              disabled: busy,
              // `expected` is the memory as it was rendered, and `archived` the wanted state: for
              // an archived memory it is false, which makes the same entry restore it.
              onClick: () => void change({ action: 'archive', id, expected: memory, archived: !archivedAt }),
            },
            { icon: 'trash', danger: true, label: t('memorySettings.delete'), disabled: busy, onClick: () => void change({ action: 'remove', id, expected: memory }) },
          ]}
        />
      </div>
      {detailed && <MemoryDetails key={updatedAt} owner={owner} id={id} />}
    </div>
  )
}

const UNUSED_MS = 90 * 86_400_000

/** Who remembered it and when, and whether it is of any use. */
function useFacts({ createdAt, archivedAt }: Memory, presentation: Presentation | undefined): string {
  const { t, language } = useTexts()
  const today = Date.parse(useToday())
  const { botName, edits = 0, recallMetrics } = presentation ?? {}
  const dateOf = (at: string): string => listTime(new Date(at), language)
  const { lastUsedAt, measuredSince } = recallMetrics ?? {}
  // Without a last use, the start of measuring counts. Measured since midnight on 1 January 2025
  // and never used, a memory is exactly 90 days old on 1 April, which is not yet over the limit;
  // on 2 April it is.
  const usedAt = lastUsedAt ?? measuredSince
  // Parts that don't apply come out falsy and are dropped before joining, so no separator is left
  // without a text.
  return [
    botName ? t('memorySettings.rememberedBy', { name: botName }) : t('memorySettings.addedByYou'),
    dateOf(createdAt),
    edits > 0 && t('memorySettings.edits', { count: edits }),
    recallMetrics && (lastUsedAt ? t('memorySettings.recallUsed', { date: dateOf(lastUsedAt) }) : t('memorySettings.recallUnused')),
    usedAt && today - Date.parse(usedAt) > UNUSED_MS && t('memorySettings.unused'),
    archivedAt && t('memorySettings.archived'),
  ].filter(Boolean).join(' · ')
}
