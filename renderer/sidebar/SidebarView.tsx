import type { ReactNode } from 'react'

import type { StartupSnapshot } from '#contract/desktop/startupSnapshot.ts'
import type { Language } from '#contract/text/language.ts'

import type { StartupTranslator } from '../base/startup/labels.ts'
import { classes } from '../kit/classes.ts'
import { Icon } from '../kit/Icon.tsx'
import { ConversationRow } from './ConversationRow.tsx'
import styles from './SidebarView.module.css'

type Entry = StartupSnapshot['entries'][number]
type Section = NonNullable<StartupSnapshot['sections']>[number]

export interface SidebarViewProps {
  entries: readonly Entry[]
  sections: readonly Section[]
  /** The key of the conversation on the screen. */
  current?: string | undefined
  language: Language
  t: StartupTranslator
  avatar: (entry: Entry) => ReactNode
  onOpen?: (key: string) => void
  onToggle?: (section: Section) => void
  /** Stays below the list. */
  foot: ReactNode
}

/** The sidebar as the person sees it: the live one and the picture that stands in for it at the start are both this. */
export function SidebarView({ entries, sections, current, language, t, avatar, onOpen, onToggle, foot }: SidebarViewProps) {
  const sectionIds = new Set(sections.map(({ id }) => id))
  const unpinned = entries.filter(({ pinned }) => !pinned)
  const rows = (shown: readonly Entry[]): ReactNode =>
    shown.length > 0 && (
      <ul>
        {shown.map((entry) => (
          <li key={entry.key}>
            <ConversationRow entry={entry} selected={entry.key === current} language={language} t={t} avatar={avatar(entry)} onOpen={onOpen} />
          </li>
        ))}
      </ul>
    )
  return (
    <nav className={styles['sidebar']} aria-label={t('sidebar.chats')}>
      <header className={styles['title']}>{t('sidebar.chats')}</header>
      <div className={styles['list']}>
        {entries.length === 0 && <p className={styles['empty']}>{t('workspace.empty')}</p>}
        {rows(entries.filter(({ pinned }) => pinned))}
        {rows(unpinned.filter(({ sectionId }) => sectionId === undefined || !sectionIds.has(sectionId)))}
        {sections.map((section) => (
          <section key={section.id} aria-label={section.name}>
            <button type="button" className={styles['section']} aria-expanded={!section.collapsed} onClick={() => onToggle?.(section)}>
              <Icon name="chevron" size={13} className={classes(styles['chevron'], section.collapsed && styles['collapsed'])} />
              <span>{section.name}</span>
            </button>
            {!section.collapsed && rows(unpinned.filter(({ sectionId }) => sectionId === section.id))}
          </section>
        ))}
      </div>
      <footer className={styles['foot']}>{foot}</footer>
    </nav>
  )
}
