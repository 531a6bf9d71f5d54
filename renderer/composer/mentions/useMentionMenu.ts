import { type KeyboardEvent, type RefObject, useId, useState } from 'react'
import { flushSync } from 'react-dom'

import type { Bot } from '#contract/bots/bot.ts'

import { isComposing } from '../history/inputHistory.ts'
import { mentionOptions, mentionQuery } from './mentionQuery.ts'

/** Whom a message can name. */
export interface MentionScope {
  members: readonly Bot[]
  coordinatorBotId: string
}

export interface MentionMenuOptions {
  scope: MentionScope | undefined
  text: string
  /** Takes the text with the name of a member that was chosen. */
  pick: (text: string, member: Bot) => void
  field: RefObject<HTMLTextAreaElement | null>
}

export const mentionOptionId = (menuId: string, botId: string): string => `${menuId}-${botId}`

/** Finds a member while its name is written after an at sign, without taking the focus from the field. */
export function useMentionMenu({ scope, text, pick, field }: MentionMenuOptions) {
  const id = useId()
  /** Where the person writes; nowhere once they dismissed the list. */
  const [place, setPlace] = useState<{ text: string; caret: number; index: number }>()
  const query = scope && place?.text === text ? mentionQuery(text, place.caret) : undefined
  const options = scope && query !== undefined ? mentionOptions(query, scope.members) : []
  const active = options[Math.min(place?.index ?? 0, options.length - 1)]

  const choose = (member: Bot): void => {
    if (!place || query === undefined) return
    const start = `${text.slice(0, place.caret - query.length)}${member.name} `
    flushSync(() => {
      setPlace(undefined)
      pick(start + text.slice(place.caret), member)
    })
    field.current?.focus()
    field.current?.setSelectionRange(start.length, start.length)
  }
  const take = (key: string): boolean => {
    if (!place || !active) return false
    switch (key) {
      case 'Escape':
        setPlace(undefined)
        return true
      case 'ArrowDown':
      case 'ArrowUp':
        setPlace({ ...place, index: (options.indexOf(active) + (key === 'ArrowDown' ? 1 : -1) + options.length) % options.length })
        return true
      case 'Enter':
      case 'Tab':
        choose(active)
        return true
      default:
        return false
    }
  }
  return {
    id,
    menu: active && { options, active, choose },
    activeId: active && mentionOptionId(id, active.id),
    /** The person writes there now. */
    write: (now: string, caret: number) => setPlace({ text: now, caret, index: 0 }),
    /** The caret went elsewhere without anything being written. */
    move: (caret: number) => setPlace((now) => (now && now.caret !== caret ? { ...now, caret, index: 0 } : now)),
    dismiss: () => setPlace(undefined),
    /** Tells whether the key was meant for the list. */
    pressKey(event: KeyboardEvent): boolean {
      if (isComposing(event) || event.shiftKey || event.altKey || event.metaKey || event.ctrlKey || !take(event.key)) return false
      event.preventDefault()
      event.stopPropagation()
      return true
    },
  }
}

export type MentionMenuState = NonNullable<ReturnType<typeof useMentionMenu>['menu']>
