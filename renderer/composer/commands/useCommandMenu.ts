/*
 * Drives the menu that opens while a slash command is being written: from the field's text it
 * derives whether the list is wanted, which commands match and which one is active. Key presses go
 * through pressKey to take, which moves the selection, dismisses the menu or chooses a command.
 * The selection and the dismissal are both stored with the text they belong to, so further typing
 * makes them lapse by themselves.
 */
import { type KeyboardEvent, type RefObject, useId, useState } from 'react'
import { flushSync } from 'react-dom'

import { useT } from '../../kit/texts.ts'
import { isComposing } from '../history/inputHistory.ts'
import { type Command, type CommandOwner, commandProgress, commandText, isCommandLine, matchCommands } from './commands.ts'
import { type CommandScope, useCommandList } from './useCommandList.ts'

export interface CommandMenuOptions {
  scope: CommandScope
  text: string
  /** Takes the text with a command, and whom it names besides. */
  edit: (text: string, named?: CommandOwner) => void
  field: RefObject<HTMLTextAreaElement | null>
  disabled: boolean
}

export const optionId = (menuId: string, index: number): string => `${menuId}-${index}`

/** Finds a command while it is written, without taking the focus from the field. */
export function useCommandMenu({ scope, text, edit, field, disabled }: CommandMenuOptions) {
  const t = useT()
  const id = useId()
  const canOpen = !disabled && scope.owners.length > 0 && isCommandLine(text)
  const { list, ...reading } = useCommandList(scope, canOpen)
  const [dismissed, setDismissed] = useState<string>()
  const [selected, setSelected] = useState({ text, index: 0 })
  const defaultOwner = scope.owners[0]?.id
  // Undefined until a list was read, which keeps both the menu and the completion away.
  const progress = canOpen && list ? commandProgress(text, list.commands, defaultOwner) : undefined
  const isOpen = progress === 'search' && list !== undefined && list.isOffered && dismissed !== text
  const commands = isOpen ? matchCommands(text, list.commands) : []
  // Any other text starts at the first command again, and a shorter list pulls the index back to
  // its end. Without matches this is -1, so no command is found there.
  const active = Math.min(selected.text === text ? selected.index : 0, commands.length - 1)

  const choose = (command: Command): void => {
    const chosen = `${commandText(command, defaultOwner)} `
    // The field must hold the new text before the caret is placed behind it, so the update can't
    // wait for a later render.
    flushSync(() => {
      setDismissed(chosen)
      edit(chosen, command.owner.id === defaultOwner ? undefined : command.owner)
    })
    field.current?.focus()
    field.current?.setSelectionRange(chosen.length, chosen.length)
  }
  const move = (step: number): void => {
    if (commands.length === 0) return
    // Goes round at both ends: with three commands, one step up from index 0 gives (0 - 1 + 3) % 3
    // = 2. The early return above avoids a remainder by zero.
    const index = (active + step + commands.length) % commands.length
    flushSync(() => setSelected({ text, index }))
    document.getElementById(optionId(id, index))?.scrollIntoView({ block: 'nearest' })
  }
  // Returns whether the key is used up. The arrows are, even when nothing matches.
  const take = (key: string): boolean => {
    const command = commands[active]
    switch (key) {
      case 'Escape':
        setDismissed(text)
        return true
      case 'ArrowDown':
      case 'ArrowUp':
        move(key === 'ArrowDown' ? 1 : -1)
        return true
      case 'Enter':
      case 'Tab':
        if (command) choose(command)
        // A command that was half written isn't sent just because the list is late.
        return command !== undefined || (key === 'Enter' && reading.loading)
      default:
        return false
    }
  }
  return {
    id,
    menu: isOpen ? { ...reading, list, commands, active, query: text.slice(1).trim(), choose } : undefined,
    activeId: isOpen && commands.length > 0 ? optionId(id, active) : undefined,
    /** Makes a request for help of the command that was written. */
    completion: progress === 'known' ? `${/\s$/.test(text) ? '' : ' '}${t('skillCommands.helpToken')}` : undefined,
    /** Tells whether the key was meant for the menu. */
    pressKey(event: KeyboardEvent): boolean {
      // The call of take comes last because it already acts on the key; the conditions before it
      // must have let the key through. A key that is used up goes no further, so Enter doesn't
      // also reach handlers higher up.
      if (!isOpen || isComposing(event) || event.shiftKey || event.altKey || event.metaKey || event.ctrlKey || !take(event.key)) return false
      event.preventDefault()
      event.stopPropagation()
      return true
    },
  }
}

export type CommandMenuState = NonNullable<ReturnType<typeof useCommandMenu>['menu']>
