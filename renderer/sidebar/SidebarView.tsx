/*
 * Lays out the whole sidebar from data and slots that the caller hands in, and keeps no state of
 * its own. Pinned entries come first, then those that belong to no listed section, then the
 * sections with their own entries. The caller draws the inside of a row and hears of clicks on a
 * section through callbacks, so a section opens or closes only when changed `sections` come back
 * in. Keys pressed on a button in the list bubble up to one handler, which moves the focus.
 */
import type { KeyboardEvent, ReactNode } from 'react'

import type { StartupTranslator } from '../base/startup/labels.ts'
import { classes } from '../kit/classes.ts'
import { Icon } from '../kit/Icon.tsx'
import { entryOfKey } from '../kit/menu/entryOfKey.ts'
import styles from './SidebarView.module.css'

/**
 * What sorting an entry into the list needs. `pinned` outweighs `sectionId`: a pinned entry stands
 * at the top and is left out of its section.
 */
interface Placed {
  key: string
  pinned?: boolean | undefined
  sectionId?: string | undefined
}

interface Section {
  id: string
  name: string
  collapsed: boolean
}

export interface SidebarViewProps<Entry extends Placed, Shown extends Section> {
  entries: readonly Entry[]
  sections: readonly Shown[]
  t: StartupTranslator
  /**
   * Draws the inside of one list item; the `li` and its key are added here. The arrow keys reach a
   * row only through an enabled button in it.
   */
  row: (entry: Entry) => ReactNode
  onToggle?: (section: Shown) => void
  /**
   * Left out, the sections get no settings button at all.
   */
  onSettings?: (section: Shown) => void
  /** Beside the title. */
  create: ReactNode
  /** Between the title and the list. */
  tools: ReactNode
  /** In place of the conversations. */
  results?: ReactNode
  /** After the conversations. */
  children?: ReactNode
  /** Stays below the list. */
  foot: ReactNode
}

/** The sidebar as the person sees it: the live one and the picture that stands in for it at the start are both this. */
export function SidebarView<Entry extends Placed, Shown extends Section>(props: SidebarViewProps<Entry, Shown>) {
  const { entries, sections, t, row, onToggle, onSettings, results } = props
  // Lets an entry whose section is not listed fall back to the rows without a section instead of
  // vanishing. With sections `a` and `b`, an entry with the `sectionId` `c` is shown there.
  const sectionIds = new Set(sections.map(({ id }) => id))
  const unpinned = entries.filter(({ pinned }) => !pinned)
  // An empty list gives `false`, which React draws as nothing, so no empty `ul` is left behind.
  const rows = (shown: readonly Entry[]): ReactNode =>
    shown.length > 0 && <ul>{shown.map((entry) => <li key={entry.key}>{row(entry)}</li>)}</ul>
  return (
    <nav className={styles['sidebar']} aria-label={t('sidebar.chats')}>
      <header className={styles['title']}>
        <span>{t('sidebar.chats')}</span>
        {props.create}
      </header>
      <div className={styles['tools']}>{props.tools}</div>
      <div data-list className={styles['list']} onKeyDown={moveAmongRows}>
        {results}
        {/* Only hidden, the rows are back at once. */}
        <div className={styles['rows']} hidden={Boolean(results)}>
          {entries.length === 0 && <p className={styles['empty']}>{t('workspace.empty')}</p>}
          {rows(entries.filter(({ pinned }) => pinned))}
          {rows(unpinned.filter(({ sectionId }) => sectionId === undefined || !sectionIds.has(sectionId)))}
          {sections.map((section) => (
            <section key={section.id} aria-label={section.name}>
              <div className={styles['section']}>
                <button type="button" aria-expanded={!section.collapsed} onClick={() => onToggle?.(section)}>
                  <Icon name="chevron" size={13} className={classes(styles['chevron'], section.collapsed && styles['collapsed'])} />
                  <span>{section.name}</span>
                </button>
                {onSettings && (
                  <button
                    type="button"
                    aria-label={`${section.name} · ${t('workspace.sectionMenu')}`}
                    title={t('workspace.sectionMenu')}
                    className={styles['settings']}
                    onClick={() => onSettings(section)}
                  >
                    <Icon name="more" size={14} />
                  </button>
                )}
              </div>
              {!section.collapsed && rows(unpinned.filter(({ sectionId }) => sectionId === section.id))}
            </section>
          ))}
          {props.children}
        </div>
      </div>
      <footer className={styles['foot']}>{props.foot}</footer>
    </nav>
  )
}

/** The arrows lead from row to row, so that Tab need not pass them all. */
function moveAmongRows(event: KeyboardEvent<HTMLDivElement>): void {
  const { key, currentTarget, target } = event
  // Only keys pressed on a button count, so a text field inside the list keeps its arrows, Home
  // and End.
  if (!(target instanceof HTMLButtonElement) || !['ArrowDown', 'ArrowUp', 'Home', 'End'].includes(key)) return
  // An element inside a hidden parent has no `offsetParent`. While results are shown the arrows
  // therefore pass over the hidden rows. Section headings and their settings buttons are stops
  // too.
  const rows = [...currentTarget.querySelectorAll<HTMLElement>('button:enabled')].filter(({ offsetParent }) => offsetParent)
  const row = entryOfKey(event, rows)
  if (!row) return
  // Comes after the check for a row, so a key that leads nowhere keeps its usual effect, while one
  // that moves the focus does not scroll the list as well.
  event.preventDefault()
  row.focus()
}
