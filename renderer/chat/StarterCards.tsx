/*
 * Offers a few texts as cards to begin a conversation with, and hands the picked text to the
 * caller unchanged.
 */
import type { IconName } from '../kit/Icon.tsx'
import { IconTile, type TileTone } from '../kit/IconTile.tsx'
import styles from './StarterCards.module.css'

export interface StarterCardsProps {
  items: readonly string[]
  disabled?: boolean
  onPick: (text: string) => void
}

const looks: readonly { icon: IconName; tone: TileTone }[] = [
  { icon: 'plan', tone: 'blue' },
  { icon: 'edit', tone: 'pink' },
  { icon: 'bulb', tone: 'amber' },
  { icon: 'star', tone: 'violet' },
]

/** What a conversation could begin with. */
export function StarterCards({ items, disabled = false, onPick }: StarterCardsProps) {
  // The looks repeat when there are more items than looks: index 5 gives 5 % 4 = 1, the pink one.
  // The text is also the key, so no two items may be equal.
  return (
    <ul className={styles['cards']}>
      {items.map((text, index) => (
        <li key={text}>
          <button type="button" disabled={disabled} className={styles['card']} onClick={() => onPick(text)}>
            <IconTile {...(looks[index % looks.length] ?? { tone: 'violet' })} size="lg" />
            {text}
          </button>
        </li>
      ))}
    </ul>
  )
}
