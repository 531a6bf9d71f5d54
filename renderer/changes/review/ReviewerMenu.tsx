/*
 * Lets the person choose which Bot reviews next. The outer component ties the popup to its
 * opening, when the list is asked for anew; Choice sorts the Bots, draws a button for each, and
 * reports a pick together with the tick for remembering it. A further button asks for a new Bot
 * where the built-in one is missing.
 */
import { useState } from 'react'

import type { Reviewers } from '#contract/changes/reviewMethods.ts'

import { BotAvatar } from '../../kit/Avatar.tsx'
import { Chip } from '../../kit/Chip.tsx'
import { IconTile } from '../../kit/IconTile.tsx'
import { PopupMenu } from '../../kit/menu/PopupMenu.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './ReviewerMenu.module.css'

/** The built-in role for it. */
export const REVIEWER_ROLE = 'code-reviewer'

export interface ReviewerMenuProps {
  reviewers: Reviewers
  authorName: string
  disabled: boolean
  /**
   * The second argument is the state of the tick at the moment of the click.
   */
  onPick: (botId: string, isRemembered: boolean) => void
  /** Has a new Bot do it whose role it is. */
  onCreate: () => void
  /**
   * Called when the menu opens, not when it closes.
   */
  onOpen: () => void
}

/** Has another Bot look at the changes than the one that would. */
export function ReviewerMenu({ disabled, onOpen, ...choice }: ReviewerMenuProps) {
  const t = useT()
  return (
    <PopupMenu label={t('changes.reviewer.menu')} icon="chevron" placement="above" disabled={disabled} onOpenChange={(isOpen) => isOpen && onOpen()}>
      <Choice {...choice} />
    </PopupMenu>
  )
}

function Choice({ reviewers, authorName, onPick, onCreate }: Omit<ReviewerMenuProps, 'disabled' | 'onOpen'>) {
  const t = useT()
  // Begins ticked, so a pick is remembered unless the person unticks it first. Ticking alone
  // reports nothing.
  const [isRemembered, remember] = useState(true)
  const { authorId, reviewerId, defaultId, recommendedId, builtinMissing, bots } = reviewers
  // The recommended Bot comes first, the author last, and the rest keep their order between them,
  // as the sort is stable. The author is tested first and so stays last even when recommended.
  // With Rosa as author, then Paul, then Critic as recommended, the menu shows Critic, Paul, Rosa.
  const rank = ({ id }: { id: string }): number => (id === authorId ? 2 : id === recommendedId ? 0 : 1)
  return (
    <>
      <p className={styles['heading']}>{t('changes.reviewer.heading', { name: authorName })}</p>
      {builtinMissing && (
        <button type="button" className={styles['row']} onClick={onCreate}>
          <IconTile icon="plus" tone="violet" size="sm" />
          <span>
            <strong>{t('changes.reviewer.create')}</strong> <Chip tone="violet">{t('changes.reviewer.createTag')}</Chip>
            <small>{t('changes.reviewer.createHint')}</small>
          </span>
        </button>
      )}
      {bots.toSorted((one, other) => rank(one) - rank(other)).map((bot) => {
        const isAuthor = bot.id === authorId
        // A missing model or another role leaves null or false, which the filter takes out, so
        // that no stray separator is drawn.
        const facts = isAuthor ? [t('changes.reviewer.selfHint')] : [bot.modelId, bot.role?.id === REVIEWER_ROLE && t('changes.reviewer.role')].filter(Boolean)
        return (
          <button key={bot.id} type="button" aria-current={bot.id === reviewerId || undefined} className={styles['row']} onClick={() => onPick(bot.id, isRemembered)}>
            <BotAvatar bot={bot} size={24} label="" />
            <span>
              <strong>{isAuthor ? t('changes.reviewer.self', { name: bot.name }) : bot.name}</strong>
              {!isAuthor && bot.id === recommendedId && <> <Chip tone="ok">{t('changes.reviewer.recommended')}</Chip></>}
              {bot.id === defaultId && <> <Chip>{t('changes.reviewer.default')}</Chip></>}
              {facts.length > 0 && <small>{facts.join(' · ')}</small>}
            </span>
          </button>
        )
      })}
      <label className={styles['remember']}>
        <input type="checkbox" checked={isRemembered} onChange={({ target }) => remember(target.checked)} />
        {t('changes.reviewer.remember', { name: authorName })}
      </label>
      <p className={styles['note']}>{t('changes.reviewer.readonly')}</p>
    </>
  )
}
