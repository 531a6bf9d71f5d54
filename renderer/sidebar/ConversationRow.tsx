/*
 * Draws a conversation's row as a single button: avatar, name, marks, time and a line of text
 * below. It holds no state and takes its entry in the form of the startup snapshot, so it needs
 * neither a peer nor the workspace. Clicks go to onOpen, while a right click and the menu keys
 * both end in onMenu with a place on the screen. Both handlers may be left out, and the row is
 * then just a picture of the conversation.
 */
import type { CSSProperties, KeyboardEvent, ReactNode } from 'react'

import type { StartupSnapshot } from '#contract/desktop/startupSnapshot.ts'
import type { Language } from '#contract/text/language.ts'

import type { StartupTranslator } from '../base/startup/labels.ts'
import type { WorkState } from '../base/workState.ts'
import { listTime, messageDateTime } from '../common/timeLabels.ts'
import { classes } from '../kit/classes.ts'
import { Icon } from '../kit/Icon.tsx'
import { StatusDot } from '../kit/StatusDot.tsx'
import { botColor } from '../kit/tones.ts'
import styles from './ConversationRow.module.css'

/** Where a menu was asked for. */
export interface MenuPlace {
  /**
   * Both numbers are measured from the window's upper left corner, as clientX and
   * getBoundingClientRect give them.
   */
  x: number
  y: number
  /**
   * The element the menu was asked from, here the row's own button.
   */
  opener: HTMLElement
}

export interface ConversationRowProps {
  entry: StartupSnapshot['entries'][number]
  selected: boolean
  language: Language
  t: StartupTranslator
  avatar: ReactNode
  /** What goes on there, in place of what was said last. */
  work?: { state: WorkState; text: string } | undefined
  onOpen?: (() => void) | undefined
  /**
   * Leaving it out also drops aria-haspopup, so no menu is announced that can't be opened.
   */
  onMenu?: (place: MenuPlace) => void
}

export function ConversationRow({ entry, selected, language, t, avatar, work, onOpen, onMenu }: ConversationRowProps) {
  const { key, name, unread, pinned, main, time, preview, failed } = entry
  // Groups share one colour and a Bot has its own. For 'group:7' the style below becomes
  // var(--ink-teal). An entry without an avatar passes undefined to botColor.
  const color = key.startsWith('group:') ? 'teal' : botColor(entry.avatar?.color)
  // The type is widened by the custom property, which CSSProperties alone would refuse.
  const style: CSSProperties & { '--row-ink': string } = { '--row-ink': `var(--ink-${color})` }
  // The conversation on the screen isn't marked as new, even while its entry still says unread.
  const isNew = unread && !selected
  const pressKey = (event: KeyboardEvent<HTMLButtonElement>): void => {
    // The menu key and Shift+F10 are the usual ways to a context menu without a mouse. Other keys
    // pass through untouched, so Enter and Space still press the button.
    if (!onMenu || !(event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey))) return
    event.preventDefault()
    // A key press has no pointer position, so the menu is placed at the row's lower left corner.
    const { left, bottom } = event.currentTarget.getBoundingClientRect()
    onMenu({ x: left, y: bottom, opener: event.currentTarget })
  }
  return (
    <button
      type="button"
      className={styles['row']}
      style={style}
      aria-current={selected ? 'page' : undefined}
      aria-haspopup={onMenu && 'menu'}
      onClick={onOpen}
      onKeyDown={pressKey}
      onContextMenu={(event) => {
        // Done before looking at onMenu, so the browser's own menu stays away even where the row
        // offers none.
        event.preventDefault()
        onMenu?.({ x: event.clientX, y: event.clientY, opener: event.currentTarget })
      }}
    >
      <span className={styles['avatar']}>
        {avatar}
        {main && (
          <span role="img" aria-label={t('sidebar.mainBot')} title={t('sidebar.mainBot')} className={styles['badge']}>
            <Icon name="star" size={10} fill="currentColor" />
          </span>
        )}
      </span>
      <span className={styles['texts']}>
        <span className={styles['line']}>
          <b title={name} className={isNew ? styles['new'] : undefined}>{name}</b>{' '}
          {isNew && <span role="img" aria-label={t('workspace.unreadLabel')} className={styles['unread']} />}
          {(pinned || time) && (
            <span className={styles['time']}>
              {pinned && <span role="img" aria-label={t('workspace.pinned')} title={t('workspace.pinned')}><Icon name="pin" size={11} /></span>}
              {time && (
                <time dateTime={time} title={messageDateTime(new Date(time), language)}>{listTime(new Date(time), language)}</time>
              )}
            </span>
          )}
        </span>
        {work ? (
          <span className={classes(styles['preview'], styles['work'])} data-state={work.state}>
            <StatusDot state={work.state} />
            {work.text}
          </span>
        ) : (
          <span className={classes(styles['preview'], failed && styles['failed'])}>{preview}</span>
        )}
      </span>
    </button>
  )
}
