/*
 * Renders a combobox over a list of Bots of which several can be picked. The picks belong to the
 * caller: members come in as props and changes go out through toggle, while only the query and the
 * highlighted option are kept here. On each render the query filters the Bots, the matches are
 * split into text and image Bots, and those that may be toggled form the path of the arrow keys.
 * The field keeps the focus, and aria-activedescendant tells which option is highlighted.
 */
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'

import { BotAvatar, botAvatarLook } from '../kit/Avatar.tsx'
import { Chip } from '../kit/Chip.tsx'
import { Icon } from '../kit/Icon.tsx'
import { accentTone } from '../kit/pageTone.ts'
import { useT } from '../kit/texts.ts'
import styles from './MemberPicker.module.css'

export interface MemberPickerProps {
  bots: readonly Bot[]
  /** In the order in which they were chosen. */
  members: readonly Bot[]
  coordinatorId?: string | undefined
  /** Nobody else can be added. */
  isFull: boolean
  disabled?: boolean
  toggle: (botId: string) => void
}

/** Chooses Bots: the field finds them by name, and the keyboard never has to leave it. */
export function MemberPicker({ bots, members, coordinatorId, isFull, disabled = false, toggle }: MemberPickerProps) {
  const t = useT()
  const id = useId()
  const field = useRef<HTMLInputElement>(null)
  const [query, setQuery] = useState('')
  const [activeId, setActive] = useState<string>()
  const wanted = query.trim().toLocaleLowerCase()
  // An empty query is part of any name, so it finds all Bots.
  const found = bots.filter(({ name }) => name.toLocaleLowerCase().includes(wanted))
  const sections = [
    { title: t('media.textBots'), options: found.filter(({ category }) => category !== 'image') },
    { title: t('media.imageBots'), options: found.filter(({ category }) => category === 'image') },
  ].filter(({ options }) => options.length > 0)
  const isPicked = (bot: Bot): boolean => members.some((member) => member.id === bot.id)
  // In a full group the picked Bots can still be toggled, or nobody could be taken out to make
  // room.
  const canToggle = (bot: Bot): boolean => !disabled && (!isFull || isPicked(bot))
  // Flattened from the sections and not from the found Bots, so the arrow keys follow the order on
  // screen, across both headings.
  const choosable = sections.flatMap(({ options }) => options).filter(canToggle)
  // The remembered id may have been filtered out or become unavailable. Then the first choosable
  // Bot takes over, so Enter has a target as long as there is one.
  const active = choosable.find((bot) => bot.id === activeId) ?? choosable[0]
  const optionId = (bot: Bot): string => `${id}-${bot.id}`
  const activeOption = active && optionId(active)
  // The browser doesn't scroll to an option that is only highlighted, as the focus is elsewhere.
  useEffect(() => {
    if (activeOption) document.getElementById(activeOption)?.scrollIntoView({ block: 'nearest' })
  }, [activeOption])

  const pick = (bot: Bot): void => {
    toggle(bot.id)
    // Members are still those from before the toggle here, so a Bot that isn't picked has just
    // been added. Taking one out leaves the query alone.
    setActive(bot.id)
    // The next one is looked for among all.
    if (!isPicked(bot)) setQuery('')
    field.current?.focus()
  }
  const pressKey = (event: KeyboardEvent<HTMLInputElement>): void => {
    // While an input method is composing, Enter and the arrows belong to it: Enter would otherwise
    // pick a Bot instead of confirming the characters.
    if (event.nativeEvent.isComposing || event.altKey || event.metaKey || event.ctrlKey) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    // Backspace takes out the member chosen last, but only in an empty field, where there is no
    // text to delete. It checks disabled itself, because a read-only field still gets key presses;
    // for Enter, a disabled picker has no active Bot anyway.
    const last = members.at(-1)
    // Stops at both ends instead of wrapping around. With three choosable Bots and the last one
    // active, down gives min(2 + 1, 2) = 2; up from the first gives max(0, -1) = 0. With none,
    // index 0 yields undefined.
    if (step !== undefined) setActive(choosable[Math.max(0, Math.min(choosable.findIndex((bot) => bot === active) + step, choosable.length - 1))]?.id)
    else if (event.key === 'Enter' && active) pick(active)
    else if (event.key === 'Backspace' && query === '' && last && !disabled) toggle(last.id)
    else return
    // Reached only by keys that were handled. It keeps Enter from submitting a surrounding form
    // and the arrows from moving the caret.
    event.preventDefault()
  }
  return (
    <div className={styles['picker']}>
      <div className={styles['chosen']} onClick={() => field.current?.focus()}>
        <Icon name="search" size={16} />
        {members.map((bot) => (
          <span key={bot.id} className={styles['member']}>
            <BotAvatar bot={bot} size={20} label="" />
            <span>{bot.name}</span>
            <button type="button" tabIndex={-1} aria-label={t('attachments.remove', { name: bot.name })} disabled={disabled} onClick={() => toggle(bot.id)}>
              <Icon name="close" size={12} />
            </button>
          </span>
        ))}
        <input
          ref={field}
          autoFocus
          data-dialog-initial-focus
          role="combobox"
          aria-expanded
          aria-controls={id}
          aria-activedescendant={activeOption}
          aria-label={t('workspace.memberSearch')}
          placeholder={t(members.length > 0 ? 'workspace.addRecipient' : 'workspace.memberSearch')}
          maxLength={200}
          autoComplete="off"
          readOnly={disabled}
          value={query}
          onChange={({ target }) => {
            setQuery(target.value)
            // Each new query highlights its first match again.
            setActive(undefined)
          }}
          onKeyDown={pressKey}
        />
      </div>
      <div id={id} role="listbox" aria-label={t('workspace.members')} aria-multiselectable className={styles['list']}>
        {sections.map(({ title, options }) => (
          <div key={title} role="group" aria-label={title}>
            {sections.length > 1 && <p aria-hidden className={styles['heading']}>{title}</p>}
            {options.map((bot) => (
              <div
                key={bot.id}
                id={optionId(bot)}
                role="option"
                aria-selected={isPicked(bot)}
                aria-disabled={!canToggle(bot) || undefined}
                data-active={bot === active || undefined}
                className={styles['option']}
                style={accentTone(botAvatarLook(bot).color)}
                // The field keeps the focus.
                onMouseDown={(event) => event.preventDefault()}
                onClick={() => canToggle(bot) && pick(bot)}
              >
                <BotAvatar bot={bot} size={36} label="" />
                <span className={styles['text']}>
                  <strong>{bot.name}</strong>
                  {bot.description?.trim() && <span>{bot.description}</span>}
                </span>
                {isPicked(bot) && (
                  <>
                    {bot.id === coordinatorId && <Chip tone="teal">{t('group.coordinator')}</Chip>}
                    <Icon name="check" size={16} />
                  </>
                )}
              </div>
            ))}
          </div>
        ))}
      </div>
      {found.length === 0 && <p role="status" className={styles['note']}>{wanted ? t('workspace.noBotNamed', { name: query.trim() }) : t('combobox.noResults')}</p>}
    </div>
  )
}
