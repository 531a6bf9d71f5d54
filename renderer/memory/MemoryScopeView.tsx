/*
 * Lists the memories of one owner by category, with all that is needed to add, edit, archive,
 * delete and undo them and to decide on proposals. `useMemoryScope` supplies the page, the cursors
 * and the ways to change something, which are passed on to the parts. Memories are changed through
 * `change`, proposals resolved through `operation`. The draft and the visibility of the undo list
 * are kept here, so a reloaded page leaves them alone.
 */
import { useState } from 'react'

import type { MemoryMaintenanceStatus } from '#contract/memory/maintenance.ts'
import { type Memory, MemoryCategorySchema, type MemoryOwner } from '#contract/memory/memory.ts'
import { MEMORY_PAGE, type MemoryPage } from '#contract/memory/methods.ts'

import { messageDateTime } from '../common/timeLabels.ts'
import { Button } from '../kit/Button.tsx'
import { Card } from '../kit/Card.tsx'
import { SettingsEmpty } from '../kit/settings/SettingsEmpty.tsx'
import { useTexts } from '../kit/texts.ts'
import styles from './memory.module.css'
import { type MemoryDraft, MemoryEditor } from './MemoryEditor.tsx'
import { MemoryEntry } from './MemoryEntry.tsx'
import { MemoryHeader } from './MemoryHeader.tsx'
import { MemoryPagination } from './MemoryPagination.tsx'
import { MemoryProposalReview } from './MemoryProposalReview.tsx'
import { MemoryStates } from './MemoryStates.tsx'
import { MemoryUndo } from './MemoryUndo.tsx'
import { type MemoryScopeState, useMemoryScope } from './useMemoryScope.ts'

/**
 * Gives the order of the groups; 'other' takes the memories without a category.
 */
const categories = [...MemoryCategorySchema.options, 'other'] as const

/** The last of a full page, after which there may be more. */
const nextOf = (entries: readonly { id: string }[] = []): string | undefined => (entries.length === MEMORY_PAGE ? entries.at(-1)?.id : undefined)

export interface MemoryScopeViewProps {
  owner: MemoryOwner
  maintenance?: MemoryMaintenanceStatus | undefined
}

/** All that is remembered for one owner, to be looked through and changed. Made anew for another owner. */
export function MemoryScopeView({ owner, maintenance }: MemoryScopeViewProps) {
  const { t, language } = useTexts()
  const view = useMemoryScope(owner)
  // `error` is the key of a text and wins over the general one used for `failed`. Either of them
  // brings up the retry button.
  const { data, state, cursors, loading, failed, error, disabled, toast, operation, change, reload } = view
  /** What is being written: it stays while the list around it changes. */
  const [editing, setEditing] = useState<{ memory?: Memory; draft: MemoryDraft }>()
  const [showUndo, setShowUndo] = useState(false)
  const close = (): void => setEditing(undefined)
  /** An open editor keeps its place: nothing that was written is lost to a press beside it. */
  const edit = (memory?: Memory): void => setEditing((now) => now ?? { ...(memory && { memory }), draft: memory ?? { text: '', category: null } })
  // The memory as it was when editing began, or undefined for a new one. A reload of the list
  // doesn't replace it.
  const edited = editing?.memory
  const save = async (draft: MemoryDraft): Promise<void> => {
    // An update sends along the state that the draft started from, not the one now in the list. A
    // new memory goes out as an 'import' without an id of its own.
    const wanted = edited ? { action: 'update' as const, id: edited.id, expected: edited } : { action: 'import' as const }
    // Closes on success only, so a refused change leaves what was written in the editor.
    if (await change({ ...wanted, ...draft })) close()
  }
  // The time of the last save appears only while no issue is reported, and not for a project,
  // which has no lead text.
  const { lastSavedAt, issue } = maintenance ?? {}
  // An empty later page doesn't count as empty. `nextOf` offers a following page whenever this one
  // is exactly full, even if nothing follows, and the guide for beginners would be misleading
  // there. An open editor hides the guide as well.
  const isEmpty = data?.items.length === 0 && !cursors.items.before && !editing
  // Built once and placed in one of two spots. The draft lives in this component, so it survives
  // when the editor moves from one to the other.
  const editor = editing && (
    <Card>
      <MemoryEditor draft={editing.draft} change={(draft) => setEditing({ ...editing, draft })} busy={disabled} save={(draft) => void save(draft)} cancel={close} />
    </Card>
  )
  // If the edited memory is on the current page, the editor takes the place of its row. For a new
  // memory, or after turning the page, it stands above the list, so the draft stays within reach.
  const isShown = edited && data?.items.some(({ id }) => id === edited.id)
  // There are two ways to undo. The list resolves a proposal with `accept: false`, while the line
  // after a deletion sends an 'undo' change. `toast` is the proposal id for the latter, and its
  // presence is what makes the line appear.
  return (
    <section aria-label={t('memorySettings.title')} className={styles['view']}>
      <MemoryHeader view={view} owner={owner} add={() => edit()} toggleUndo={() => setShowUndo(!showUndo)}>
        {owner.scope !== 'project' && (
          <p>
            {t(owner.scope === 'user' ? 'memorySettings.aboutYouLead' : 'memorySettings.panelLead')}
            {lastSavedAt && !issue && ` ${t('memorySettings.maintenance.healthy', { time: messageDateTime(new Date(lastSavedAt), language) })}`}
          </p>
        )}
      </MemoryHeader>
      {!isShown && editor}
      {data?.needsOrganization && <p className={styles['note']}>{t('memorySettings.organize')}</p>}
      {(failed || error) && (
        <p role="alert" className={styles['problem']}>
          {t(error ?? 'memorySettings.failed')}
          <Button variant="ghost" disabled={loading || disabled} onClick={reload}>{t('common.retry')}</Button>
        </p>
      )}
      {data && <Proposals view={view} data={data} owner={owner} />}
      {!data && loading && <p role="status" className={styles['note']}>{t('common.loading')}</p>}
      {categories.map((category) => {
        // A memory whose category is null is compared as 'other' and lands in that group.
        const items = data?.items.filter((memory) => (memory.category ?? 'other') === category) ?? []
        // A category without memories draws nothing, not even a heading. The 'about_you' group has
        // its accessible name for any owner, but a visible heading just for the user's own
        // memories.
        return items.length > 0 && (
          <div key={category} role="group" aria-label={t(`workspace.category.${category}`)} className={styles['group']}>
            {(category !== 'about_you' || owner.scope === 'user') && <h4>{t(`workspace.category.${category}`)}</h4>}
            <Card className={styles['entries'] ?? ''}>
              {items.map((memory) => (edited?.id === memory.id ? <div key={memory.id}>{editor}</div> : (
                <MemoryEntry
                  key={memory.id}
                  memory={memory}
                  owner={owner}
                  presentation={data?.presentation?.find(({ id }) => id === memory.id)}
                  busy={disabled}
                  edit={() => edit(memory)}
                  change={change}
                />
              )))}
            </Card>
          </div>
        )
      })}
      {isEmpty && (
        <SettingsEmpty
          icon="star"
          title={t(state === 'archived' ? 'memorySettings.emptyArchive' : owner.scope === 'user' ? 'memorySettings.emptyUser' : 'memorySettings.empty')}
          {...(state !== 'archived' && {
            body: t('memorySettings.emptyGuide'),
            action: <Button disabled={disabled} onClick={() => edit()}>{t('memorySettings.addOne')}</Button>,
          })}
        />
      )}
      <MemoryPagination cursor={cursors.items} next={nextOf(data?.items)} disabled={disabled || loading} />
      {showUndo && data && (
        <MemoryUndo
          data={data}
          cursor={cursors.undo}
          disabled={disabled || loading}
          undo={(proposalId) => void operation((peer, signal) => peer.call('memory.resolve', { proposalId, accept: false }, { signal }))}
        />
      )}
      <MemoryStates {...view} />
      {toast && (
        <div role="status" className={styles['toast']}>
          {t('memorySettings.deleted')}
          <Button variant="ghost" disabled={disabled} onClick={() => void change({ action: 'undo', proposalId: toast })}>{t('workspace.undo')}</Button>
        </div>
      )}
    </section>
  )
}

/**
 * Proposals are paged by a cursor of their own, apart from the memories. Each decision passes on
 * the signal that `operation` hands out, so the call can be aborted with it.
 */
function Proposals({ view: { cursors, disabled, loading, operation }, data: { proposals }, owner }: { view: MemoryScopeState; data: MemoryPage; owner: MemoryOwner }) {
  const { t, language } = useTexts()
  // An empty page is still drawn if there is one before it. Otherwise deciding on the last
  // proposal of the second page would take away the button that leads back.
  if (proposals.length === 0 && !cursors.proposals.before) return null
  return (
    <div role="group" aria-label={t('memorySettings.pending')} className={styles['group']}>
      <h4>{t(owner.scope === 'group' ? 'group.memoryPending' : 'memorySettings.pending')}</h4>
      {proposals.map((proposal) => (
        <Card key={proposal.id} className={styles['proposal'] ?? ''}>
          <MemoryProposalReview
            showSource
            proposal={proposal}
            busy={disabled}
            resolve={(accept) => void operation((peer, signal) => peer.call('memory.resolve', { proposalId: proposal.id, accept }, { signal }))}
          />
          <small>{messageDateTime(new Date(proposal.createdAt), language)}</small>
        </Card>
      ))}
      <MemoryPagination cursor={cursors.proposals} next={nextOf(proposals)} disabled={disabled || loading} />
    </div>
  )
}
