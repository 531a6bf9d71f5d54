import { createContext, useContext, useSyncExternalStore } from 'react'

import type { Attachment, AttachmentInput } from '#contract/attachments/attachment.ts'
import type { Message } from '#contract/chat/message.ts'

import type { Member } from './groupMentions.ts'

/** A file that was added and not sent yet; the id is the page's own. */
export interface DraftFile {
  id: string
  input: AttachmentInput
}

/** What a person has put together for a conversation and not sent yet. */
export interface Draft {
  text: string
  files: readonly DraftFile[]
  /** Files of an earlier message that go out once more. */
  stored: readonly Attachment[]
  /** The message that it answers. */
  replyTo?: Message | undefined
  /** The members of a group that were chosen from the list; the text may have lost their names again. */
  picks?: readonly Member[] | undefined
}

/** A message on its way, under the id by which the brain knows it again. */
export interface Outgoing extends Draft {
  id: string
}

export type DraftChange = Partial<Draft> | ((draft: Draft) => Partial<Draft>)

const EMPTY: Draft = { text: '', files: [], stored: [], replyTo: undefined }

/** What was put together and not yet sent, by conversation. It outlives the composers, and every brain. */
export class ComposerDrafts {
  readonly #drafts = new Map<string, Draft>()
  /** What came back, in the order in which it was sent. */
  readonly #returned = new Map<string, readonly Outgoing[]>()
  readonly #begun = new Set<string>()
  readonly #listeners = new Set<() => void>()

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  /** The same object until the draft changes. */
  read(key: string): Draft {
    return this.#drafts.get(key) ?? EMPTY
  }

  write(key: string, change: DraftChange): void {
    const draft = this.read(key)
    const next = { ...draft, ...(typeof change === 'function' ? change(draft) : change) }
    if (isSame(draft, next)) return
    if (isSame(next, EMPTY)) this.#drafts.delete(key)
    else this.#drafts.set(key, next)
    for (const listener of this.#listeners) listener()
  }

  isBegun(key: string): boolean {
    return this.#begun.has(key)
  }

  /** What a conversation has in its field to begin with, unless the person was faster; no second time, for it may have been removed. */
  begin(key: string, beginning: Partial<Draft>): void {
    if (!this.#begun.has(key) && this.read(key) === EMPTY) this.write(key, beginning)
    this.#begun.add(key)
  }

  /** Adds a text below what is there. */
  fill(key: string, added: string): void {
    this.write(key, ({ text }) => ({ text: text.trim() ? `${text}\n\n${added}` : added }))
  }

  /** For a conversation that goes on under another key. */
  move(from: string, to: string): void {
    const moved = this.read(from)
    if (moved === EMPTY || from === to) return
    const returned = this.#returned.get(from)
    this.#returned.delete(from)
    if (returned) this.#returned.set(to, [...returned, ...(this.#returned.get(to) ?? [])])
    this.write(from, EMPTY)
    this.write(to, (draft) => joined(draft, moved))
  }

  /**
   * Takes the draft out, to be sent. One that came back and is the same keeps its id: the brain may have it after all, and would
   * answer it twice.
   */
  take(key: string): Outgoing {
    const draft = this.read(key)
    const returned = this.#returned.get(key)?.find((each) => isSame(each, draft))
    this.#returned.delete(key)
    this.write(key, EMPTY)
    return returned ?? { ...draft, id: crypto.randomUUID() }
  }

  /** What did not arrive comes back, after what came back earlier and before whatever was written meanwhile. */
  giveBack(key: string, outgoing: Outgoing): void {
    const earlier = this.#returned.get(key) ?? []
    this.#returned.set(key, [...earlier, outgoing])
    this.write(key, (draft) => {
      const unchanged = earlier.filter(({ text }) => without(draft.text, text) !== draft.text)
      return [...unchanged, outgoing, unchanged.reduce(withoutMessage, draft)].reduce(joined, EMPTY)
    })
  }

  /** Of what came back, these have arrived after all. */
  settle(key: string, known: readonly { id: string }[]): void {
    const returned = this.#returned.get(key) ?? []
    const arrived = returned.filter(({ id }) => known.some((message) => message.id === id))
    if (arrived.length === 0) return
    this.#returned.set(key, returned.filter((each) => !arrived.includes(each)))
    this.write(key, (draft) => arrived.reduce(withoutMessage, draft))
  }
}

function joined(first: Draft, second: Draft): Draft {
  return {
    text: [first.text, second.text].filter(Boolean).join('\n'),
    files: [...first.files, ...second.files],
    stored: [...first.stored, ...second.stored],
    replyTo: second.replyTo ?? first.replyTo,
    picks: [...(first.picks ?? []), ...(second.picks ?? [])],
  }
}

const withoutMessage = (draft: Draft, { text, files, stored, replyTo }: Draft): Draft => ({
  text: without(draft.text, text),
  files: draft.files.filter((file) => !files.includes(file)),
  stored: draft.stored.filter((file) => !stored.includes(file)),
  replyTo: draft.replyTo === replyTo ? undefined : draft.replyTo,
})

/** Leaves out lines that stand together. */
function without(text: string, lines: string): string {
  const start = `\n${text}\n`.indexOf(`\n${lines}\n`)
  if (lines === '' || start < 0) return text
  return [text.slice(0, Math.max(0, start - 1)), text.slice(start + lines.length + 1)].filter(Boolean).join('\n')
}

const isSame = (one: Draft, other: Draft): boolean =>
  one.text === other.text && one.replyTo === other.replyTo && isSameList(one.files, other.files) && isSameList(one.stored, other.stored)

const isSameList = (one: readonly unknown[], other: readonly unknown[]): boolean =>
  one.length === other.length && one.every((item, index) => item === other[index])

/** Whether there is anything to send. */
export const hasDraft = ({ text, files, stored }: Draft): boolean => text.trim() !== '' || files.length + stored.length > 0

export const DraftsContext = createContext<ComposerDrafts | undefined>(undefined)

export function useComposerDrafts(): ComposerDrafts {
  const drafts = useContext(DraftsContext)
  if (!drafts) throw new Error('Composer draft provider unavailable')
  return drafts
}

export function useComposerDraft(key: string): [draft: Draft, change: (change: DraftChange) => void] {
  const drafts = useComposerDrafts()
  return [useSyncExternalStore(drafts.subscribe, () => drafts.read(key)), (change) => drafts.write(key, change)]
}

/** The key of a conversation with a Bot; without a topic that of the next new one. */
export const directDraftKey = (botId: string, topicId?: string): string => JSON.stringify(['dm', botId, topicId ?? null])

export const groupDraftKey = (groupId: string, topicId?: string): string => JSON.stringify(['group', groupId, topicId ?? null])
