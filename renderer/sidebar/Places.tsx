/*
 * Draws a row of buttons for the screens that aren't conversations, in the order of the names it
 * is given. The table holds icon and labels for each, and PlaceName is derived from it, so a new
 * screen is added in one spot. Nothing is drawn for an empty list.
 */
import type { StartupLabelKey } from '#contract/desktop/startupLabels.ts'

import type { ViewName } from '../base/navigation.ts'
import type { StartupTranslator } from '../base/startup/labels.ts'
import { formatCount } from '../kit/formatCount.ts'
import { Icon, type IconName } from '../kit/Icon.tsx'
import styles from './Places.module.css'

/**
 * The check at the end ties the keys to real view names and the labels to known texts, while the
 * constant type keeps exactly these three keys for PlaceName.
 */
const places = {
  inbox: { icon: 'inbox', label: 'workspace.inbox', short: 'workspace.inboxShort' },
  routines: { icon: 'clock', label: 'activity.routines', short: 'workspace.routinesShort' },
  audit: { icon: 'audit', label: 'audit.title', short: 'workspace.auditShort' },
} as const satisfies Partial<Record<ViewName, { icon: IconName; label: StartupLabelKey; short: StartupLabelKey }>>

export type PlaceName = keyof typeof places
/**
 * Object.keys gives plain strings, hence the cast. The order is that of the table: inbox,
 * routines, audit.
 */
export const placeNames = Object.keys(places) as readonly PlaceName[]

export interface PlacesProps {
  names: readonly PlaceName[]
  /**
   * May be a view that isn't a place, such as a chat. Then no button is marked as current.
   */
  current?: ViewName | undefined
  inboxCount: number
  t: StartupTranslator
  onOpen?: (name: PlaceName) => void
}

/** The screens beside the conversations that a person comes back to. */
export function Places({ names, current, inboxCount, t, onOpen }: PlacesProps) {
  if (names.length === 0) return null
  return (
    <div className={styles['places']}>
      {names.map((name) => {
        const { icon, label, short } = places[name]
        // Just the inbox has a number. At 0 both the badge and the number in the spoken label are
        // left out.
        const count = name === 'inbox' ? inboxCount : 0
        return (
          <button
            key={name}
            type="button"
            title={t(label)}
            aria-label={count > 0 ? `${t(label)} ${formatCount(count)}` : t(label)}
            aria-current={name === current ? 'page' : undefined}
            data-place={name}
            onClick={() => onOpen?.(name)}
          >
            <Icon name={icon} size={14} />
            <span>{t(short)}</span>{' '}
            {count > 0 && <b>{formatCount(count)}</b>}
          </button>
        )
      })}
    </div>
  )
}
