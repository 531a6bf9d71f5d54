/*
 * Draws the button that scrolls a timeline back to its end, with a count of the messages that came
 * meanwhile. It keeps no state: visibility, count and click handler come from `useFollowing`.
 */
import { hostPlatform } from '../../base/hostPlatform.ts'
import { Icon } from '../../kit/Icon.tsx'
import { formatCount } from '../../kit/formatCount.ts'
import { useT } from '../../kit/texts.ts'
import type { Following } from './useFollowing.ts'
import styles from './JumpLatest.module.css'

/** The way back to the newest message, for whoever is far from it. */
export function JumpLatest({ isAway, newCount, jumpLatest }: Pick<Following, 'isAway' | 'newCount' | 'jumpLatest'>) {
  const t = useT()
  // The shortcut named here has to match the key that `useFollowing` listens for: ArrowDown with
  // Meta on darwin, with Ctrl elsewhere.
  const label = t('chat.jumpLatest', { shortcut: hostPlatform() === 'darwin' ? '⌘↓' : 'Ctrl+↓' })
  return (
    <button
      type="button"
      title={label}
      aria-label={newCount > 0 ? `${label} · ${t('chat.newMessages', { count: newCount })}` : label}
      inert={!isAway}
      className={styles['jump']}
      onClick={jumpLatest}
    >
      <Icon name="arrow" size={18} />
      {newCount > 0 && <span aria-hidden className={styles['count']}>{formatCount(newCount)}</span>}
    </button>
  )
}
