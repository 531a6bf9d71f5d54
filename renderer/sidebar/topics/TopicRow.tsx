/*
 * Draws one topic of the list as a row: a main button that opens it, or restores it in the
 * archived list, and small buttons beside it for the rest. While `editing` holds the id of the
 * row, a text field takes its place, filled with the stored title. The field hands a changed title
 * to `rename` and otherwise closes through `edit(undefined)`. Neither part keeps the topic itself:
 * what they show comes from the props and the workspace, and what the person does goes out through
 * the shared actions.
 */
import { useEffect, useRef } from 'react'

import type { TextKey } from '#contract/text/dictionary.ts'
import type { Topic } from '#contract/topics/methods.ts'

import { useWorkspace } from '../../base/workspace.ts'
import { topicWork, type WorkState } from '../../base/workState.ts'
import { displayTopicTitle } from '../../common/displayTopicTitle.ts'
import { listTime, messageDateTime } from '../../common/timeLabels.ts'
import { Icon } from '../../kit/Icon.tsx'
import { StatusDot } from '../../kit/StatusDot.tsx'
import { useTexts } from '../../kit/texts.ts'
import { useFocusBack } from '../useFocusBack.ts'
import styles from './TopicRow.module.css'

/** What all rows of a list share. */
export interface TopicRowActions {
  current: string | undefined
  archived: boolean
  /**
   * The id of the one topic whose title is being written. As it is a single value for the list,
   * starting on another row ends the editing of the first.
   */
  editing: string | undefined
  busy: boolean
  open: (id: string) => void
  edit: (id: string | undefined) => void
  rename: (id: string, title: string) => void
  archive: (id: string) => void
  restore: (id: string) => void
}

/**
 * A new work state without a text here fails to compile, and `as const` keeps the exact keys that
 * `t` takes.
 */
const states = {
  waiting: 'workspace.waiting',
  running: 'workspace.running',
  queued: 'workspace.queued',
} as const satisfies Record<WorkState, TextKey>

export function TopicRow({ topic, actions }: { topic: Topic; actions: TopicRowActions }) {
  const { id, updatedAt, workplaceFolderId: folderId, workplaceFolderName: folderName } = topic
  const { current, archived, editing, busy, open, edit, archive, restore } = actions
  const { language, t } = useTexts()
  // No state means no dot in the row.
  const state = useWorkspace((workspace) => topicWork(workspace, id))
  const title = topic.title ? displayTopicTitle(topic.title, t('messages.forwardedTitle')) : t('workspace.untitled')
  // The Bot's own folder goes without saying.
  const folder = folderId && folderId !== 'home' ? (folderName ?? t('topicWorkplace.missing')) : undefined
  // Stands below the hooks, since React needs the same ones in each render, also when the row
  // turns into the field. The field gets the raw title, so an untitled topic starts empty and the
  // word shown for it can't be saved as a title.
  if (editing === id) return <TitleField title={topic.title ?? ''} actions={actions} id={id} />
  const at = new Date(updatedAt)
  return (
    <div className={styles['row']} data-current={id === current || undefined}>
      <button
        type="button"
        title={title}
        aria-current={id === current ? 'true' : undefined}
        disabled={busy}
        className={styles['open']}
        onClick={() => (archived ? restore(id) : open(id))}
        onKeyDown={(event) => {
          // The keyboard's way to the field; archived topics have no renaming, with the mouse or
          // without.
          if (event.key !== 'F2' || archived) return
          event.preventDefault()
          edit(id)
        }}
      >
        {state && <StatusDot role="img" aria-hidden={false} aria-label={t(states[state])} title={t(states[state])} state={state} />}
        <span>{title}</span>
        {folder && <small title={folder}>{folder}</small>}
        <time dateTime={updatedAt} title={messageDateTime(at, language)}>{listTime(at, language)}</time>
      </button>
      <span className={styles['actions']}>
        {archived ? (
          <button type="button" aria-label={t('topic.restoreNamed', { title })} title={t('topic.restore')} disabled={busy} onClick={() => restore(id)}>
            <Icon name="undo" size={14} />
          </button>
        ) : (
          <>
            <button type="button" aria-label={t('workspace.renameTopic', { title })} title={t('workspace.rename')} disabled={busy} onClick={() => edit(id)}>
              <Icon name="edit" size={14} />
            </button>
            <button type="button" aria-label={t('topic.archiveNamed', { title })} title={t('topic.archive')} disabled={busy} onClick={() => archive(id)}>
              <Icon name="archive" size={14} />
            </button>
          </>
        )}
      </span>
    </div>
  )
}

/** Enter and leaving save, Escape doesn't. */
function TitleField({ id, title, actions: { busy, edit, rename } }: { id: string; title: string; actions: TopicRowActions }) {
  const { t } = useTexts()
  const field = useRef<HTMLInputElement>(null)
  // Set once the editing is over, so that a blur which still comes while the field goes away saves
  // nothing.
  const done = useRef(false)
  // With the old title selected, typing replaces it.
  useEffect(() => field.current?.select(), [])
  useFocusBack(field)
  const finish = (value: string): void => {
    // With the title "Garden", " Garden " is trimmed to the same and an empty field to nothing:
    // both close without a call. "Garden 2" is renamed, and `done` stays false, so the field can
    // try again if the renaming fails and it remains.
    if (done.current) return
    const next = value.trim()
    if (next && next !== title) return rename(id, next)
    done.current = true
    edit(undefined)
  }
  return (
    <input
      ref={field}
      data-keeps-escape
      aria-label={t('workspace.renameTopic', { title })}
      defaultValue={title}
      maxLength={200}
      readOnly={busy}
      className={styles['title']}
      onBlur={({ target }) => finish(target.value)}
      onKeyDown={(event) => {
        // The Enter or Escape that ends an input method's composition belongs to the composition,
        // not to the field.
        if (event.nativeEvent.isComposing) return
        // Saving goes through `onBlur`, so Enter and leaving share one path and a title isn't sent
        // twice.
        if (event.key === 'Enter') event.currentTarget.blur()
        if (event.key !== 'Escape') return
        event.preventDefault()
        // Whatever surrounds the list and listens for Escape as well would otherwise close along
        // with the field.
        event.stopPropagation()
        // Has to come before the field goes, or its blur would save the text that was just given
        // up.
        done.current = true
        edit(undefined)
      }}
    />
  )
}
