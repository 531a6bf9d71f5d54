import { createContext, useContext, useSyncExternalStore } from 'react'

/** A text on its way, under the id by which the brain knows it again. */
export interface Outgoing {
  id: string
  text: string
}

/** What was written and not yet sent, by conversation. It outlives the composers, and every brain. */
export class ComposerDrafts {
  readonly #texts = new Map<string, string>()
  readonly #returned = new Map<string, Outgoing>()
  readonly #listeners = new Set<() => void>()

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  read(key: string): string {
    return this.#texts.get(key) ?? ''
  }

  write(key: string, next: string | ((text: string) => string)): void {
    const text = this.read(key)
    const changed = typeof next === 'function' ? next(text) : next
    if (changed === text) return
    if (changed) this.#texts.set(key, changed)
    else this.#texts.delete(key)
    for (const listener of this.#listeners) listener()
  }

  /** Adds a text below what is there. */
  fill(key: string, text: string): void {
    this.write(key, (draft) => (draft.trim() ? `${draft}\n\n${text}` : text))
  }

  /** For a conversation that goes on under another key. */
  move(from: string, to: string): void {
    const text = this.read(from)
    this.write(from, '')
    if (text) this.write(to, (draft) => (draft ? `${draft}\n${text}` : text))
  }

  /**
   * Takes the text out, to be sent. One that came back and is the same keeps its id: the brain may have it after all, and would
   * answer it twice.
   */
  take(key: string): Outgoing {
    const text = this.read(key)
    const returned = this.#returned.get(key)
    this.#returned.delete(key)
    this.write(key, '')
    return returned?.text === text ? returned : { id: crypto.randomUUID(), text }
  }

  /** What did not arrive comes back, before whatever was written meanwhile. */
  giveBack(key: string, outgoing: Outgoing): void {
    this.#returned.set(key, outgoing)
    this.write(key, (draft) => (draft ? `${outgoing.text}\n${draft}` : outgoing.text))
  }

  /** What came back has arrived after all, if any of these is it. */
  settle(key: string, arrived: readonly { id: string }[]): void {
    const returned = this.#returned.get(key)
    if (!returned || !arrived.some(({ id }) => id === returned.id)) return
    this.#returned.delete(key)
    const { text } = returned
    this.write(key, (draft) => (draft === text ? '' : draft.startsWith(`${text}\n`) ? draft.slice(text.length + 1) : draft))
  }
}

export const DraftsContext = createContext<ComposerDrafts | undefined>(undefined)

export function useComposerDrafts(): ComposerDrafts {
  const drafts = useContext(DraftsContext)
  if (!drafts) throw new Error('Composer draft provider unavailable')
  return drafts
}

export function useComposerDraft(key: string): [text: string, setText: (next: string | ((text: string) => string)) => void] {
  const drafts = useComposerDrafts()
  return [useSyncExternalStore(drafts.subscribe, () => drafts.read(key)), (next) => drafts.write(key, next)]
}

/** The key of a direct conversation: a topic that begins with its first message has only a draft's id. */
export const directDraftKey = (botId: string, topicOrDraftId?: string): string => JSON.stringify(['dm', botId, topicOrDraftId ?? null])
