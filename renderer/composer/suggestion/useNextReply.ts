import { type KeyboardEvent, type RefObject, useId, useLayoutEffect, useRef, useState } from 'react'

import { useT } from '../../kit/texts.ts'
import { isComposing } from '../history/inputHistory.ts'
import type { NextReply } from './nextReply.ts'

export interface Suggestion {
  /** All that the field holds once it is taken. */
  text: string
  /** What it adds to a command that was typed; the rest is already there. */
  completion?: string | undefined
  /** Describes the field. */
  id: string
  accept: () => void
}

export interface NextReplyOptions {
  text: string
  edit: (text: string) => void
  field: RefObject<HTMLTextAreaElement | null>
  reply: NextReply | undefined
  /** Makes a request for help of the command that was typed. */
  completion?: string | undefined
}

export interface NextReplySuggestion {
  suggestion: Suggestion | undefined
  dismiss: () => void
  /** Tells whether the key was meant for the suggestion. */
  pressKey: (event: KeyboardEvent<HTMLTextAreaElement>) => boolean
  setComposing: (composes: boolean) => void
}

/** What the person could write next, shown where they write: Tab takes it, Escape drops it. */
export function useNextReply({ text, edit, field, reply, completion }: NextReplyOptions): NextReplySuggestion {
  const t = useT()
  const id = useId()
  const [dismissed, setDismissed] = useState<string>()
  const [composes, setComposing] = useState(false)
  const taken = useRef<string>(undefined)
  useLayoutEffect(() => {
    if (taken.current !== text) return
    taken.current = undefined
    field.current?.focus()
    field.current?.setSelectionRange(text.length, text.length)
  }, [text, field])

  const key = completion === undefined ? reply?.id : `help:${text}`
  const offered = completion !== undefined ? text + completion : text === '' && reply ? t(reply.key) : undefined
  const isShown = offered !== undefined && key !== dismissed && !composes
  const dismiss = (): void => {
    if (key !== undefined) setDismissed(key)
  }
  const accept = (): void => {
    if (!isShown) return
    dismiss()
    taken.current = offered
    edit(offered)
  }
  return {
    suggestion: isShown ? { text: offered, completion, id, accept } : undefined,
    dismiss,
    setComposing,
    pressKey(event) {
      const { key: pressed, currentTarget: { value, selectionStart, selectionEnd } } = event
      if (!isShown || isComposing(event) || event.shiftKey || event.ctrlKey || event.altKey || event.metaKey) return false
      const isAtEnd = selectionStart === value.length && selectionEnd === value.length
      if (pressed !== 'Escape' && (pressed !== 'Tab' || (completion !== undefined && !isAtEnd))) return false
      event.preventDefault()
      event.stopPropagation()
      if (pressed === 'Tab') accept()
      else dismiss()
      return true
    },
  }
}
