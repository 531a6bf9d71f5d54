/*
 * Checkboxes to choose Bots, where the caller owns the choice and gets a whole new list on each
 * change. Chosen ids that no longer belong to a Bot are listed after the Bots, under a common name
 * and without an avatar.
 */
import type { ReactNode } from 'react'

import { useWorkspace } from '../base/workspace.ts'
import { BotAvatar } from '../kit/Avatar.tsx'
import { useT } from '../kit/texts.ts'
import styles from './BotChoice.module.css'

export interface BotChoiceProps {
  label: string
  /**
   * Ids in the order they were chosen; a new one goes to the end. The list is never changed in
   * place.
   */
  chosen: readonly string[]
  /** No more than that can be chosen. */
  most: number
  disabled: boolean
  onChange: (chosen: readonly string[]) => void
}

/** Who may use something. Chosen Bots that are gone can be taken off, too. */
export function BotChoice({ label, chosen, most, disabled, onChange }: BotChoiceProps) {
  const t = useT()
  const bots = useWorkspace((workspace) => workspace.bots)
  // These still count towards the limit. Once unticked, such an entry vanishes, as nothing else
  // lists it.
  const gone = chosen.filter((id) => bots.every((bot) => bot.id !== id))
  const entry = (id: string, name: string, avatar?: ReactNode) => {
    // At the limit only unchosen Bots are locked. With most at 500 and 500 chosen, any of those
    // can still be taken off, which frees a place.
    const isChosen = chosen.includes(id)
    return (
      <label key={id} className={styles['bot']}>
        <input
          type="checkbox"
          checked={isChosen}
          disabled={disabled || (!isChosen && chosen.length >= most)}
          onChange={() => onChange(isChosen ? chosen.filter((other) => other !== id) : [...chosen, id])}
        />
        {avatar}
        <span>{name}</span>
      </label>
    )
  }
  return (
    <div role="group" aria-label={label} className={styles['bots']}>
      {bots.map((bot) => entry(bot.id, bot.name, <BotAvatar bot={bot} size={20} label="" />))}
      {gone.map((id) => entry(id, t('connectors.unknownBot')))}
    </div>
  )
}
