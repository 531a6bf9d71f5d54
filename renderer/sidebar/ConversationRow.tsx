import type { CSSProperties, ReactNode } from 'react'

import type { StartupSnapshot } from '#contract/desktop/startupSnapshot.ts'
import type { Language } from '#contract/text/language.ts'

import type { StartupTranslator } from '../base/startup/labels.ts'
import { messageClock } from '../common/timeLabels.ts'
import { classes } from '../kit/classes.ts'
import { Icon } from '../kit/Icon.tsx'
import { avatarColors } from '../kit/tones.ts'
import styles from './ConversationRow.module.css'

export interface ConversationRowProps {
  entry: StartupSnapshot['entries'][number]
  selected: boolean
  language: Language
  t: StartupTranslator
  avatar: ReactNode
  onOpen?: ((key: string) => void) | undefined
}

export function ConversationRow({ entry, selected, language, t, avatar, onOpen }: ConversationRowProps) {
  const { key, name, unread, pinned, main, time, preview, failed } = entry
  const color = key.startsWith('group:') ? 'teal' : (avatarColors.find((known) => known === entry.avatar?.color) ?? 'violet')
  const style: CSSProperties & { '--row-ink': string } = { '--row-ink': `var(--ink-${color})` }
  return (
    <button type="button" className={styles['row']} style={style} aria-current={selected ? 'page' : undefined} onClick={() => onOpen?.(key)}>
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
          <b>{name}</b>{' '}
          {unread && !selected && <span role="img" aria-label={t('workspace.unreadLabel')} className={styles['unread']} />}
          {(pinned || time) && (
            <span className={styles['time']}>
              {pinned && <Icon name="pin" size={11} />}
              {time && <time dateTime={time}>{messageClock(new Date(time), language)}</time>}
            </span>
          )}
        </span>
        <span className={classes(styles['preview'], failed && styles['failed'])}>{preview}</span>
      </span>
    </button>
  )
}
