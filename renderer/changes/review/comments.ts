import { createContext } from 'react'

import type { Translator } from '#contract/text/translator.ts'

import { Store } from '../../base/stores/store.ts'

/** A changed file, or lines of it, about which something is said. */
export interface CommentPlace {
  readonly fileKey: string
  readonly display: string
  /** The older or the newer version's lines. */
  readonly side: 'file' | 'old' | 'new'
  readonly from: number
  readonly to: number
}

export interface DraftComment extends CommentPlace {
  readonly id: string
  /** "left": taken up again as soon as the same place is commented on. "deleted": may still be brought back. */
  readonly state: 'open' | 'left' | 'ready' | 'deleted'
}

interface State {
  /** By conversation and topic. */
  readonly lists: Readonly<Record<string, readonly DraftComment[]>>
  /** Apart from the comments, so that typing draws nothing but its field. */
  readonly texts: Readonly<Record<string, string>>
  /** The comment whose field is to have the focus. */
  readonly wanted?: string | undefined
}

const none: readonly DraftComment[] = []

/** What the person writes about changes: kept until it is sent, whatever becomes of the files and the pane meanwhile. */
export class DraftComments extends Store<State> {
  constructor() {
    super({ lists: {}, texts: {} })
  }

  of(key: string): readonly DraftComment[] {
    return this.getSnapshot().lists[key] ?? none
  }

  textOf(id: string): string {
    return this.getSnapshot().texts[id] ?? ''
  }

  /** Opens a comment there. With `extends`, the one that is open in the same version of the file grows up to there instead. */
  begin(key: string, place: CommentPlace, grows = false): void {
    const isOpen = ({ state }: DraftComment): boolean => state === 'open' || state === 'left'
    const comments = this.of(key).filter((comment) => !isOpen(comment) || grows || this.textOf(comment.id).trim() !== '')
    const grown = grows ? comments.findLast((comment) => comment.state === 'open' && comment.side === place.side && comment.fileKey === place.fileKey) : undefined
    const known = grown ?? comments.find((comment) => isOpen(comment) && isSamePlace(comment, place))
    const change: Partial<DraftComment> = grown ? { from: Math.min(grown.from, place.from), to: Math.max(grown.to, place.to) } : { state: 'open' }
    const next = known ?? { ...place, id: crypto.randomUUID(), state: 'open' }
    this.#set(key, known ? comments.map((comment) => (comment === known ? { ...known, ...change } : comment)) : [...comments, next])
    this.patch({ wanted: next.id })
  }

  write(id: string, text: string): void {
    this.patch({ texts: { ...this.getSnapshot().texts, [id]: text } })
  }

  /** It is to be sent; not while it is blank. */
  finish(key: string, id: string): void {
    if (this.textOf(id).trim() !== '') this.#change(key, [id], 'ready')
  }

  /** Closes its field. A text stays for the next time. */
  leave(key: string, id: string): void {
    if (this.textOf(id).trim() === '') this.drop(key, [id])
    else this.#change(key, [id], 'left')
  }

  /** Only what was deleted last can be brought back. */
  delete(key: string, ids: readonly string[]): void {
    this.drop(key, this.of(key).filter(({ state }) => state === 'deleted').map(({ id }) => id))
    this.#change(key, ids, 'deleted')
  }

  restore(key: string): void {
    this.#change(key, this.of(key).filter(({ state }) => state === 'deleted').map(({ id }) => id), 'ready')
  }

  drop(key: string, ids: readonly string[]): void {
    if (ids.length === 0) return
    this.#set(key, this.of(key).filter(({ id }) => !ids.includes(id)))
    this.patch({ texts: Object.fromEntries(Object.entries(this.getSnapshot().texts).filter(([id]) => !ids.includes(id))) })
  }

  #change(key: string, ids: readonly string[], state: DraftComment['state']): void {
    this.#set(key, this.of(key).map((comment) => (ids.includes(comment.id) ? { ...comment, state } : comment)))
  }

  #set(key: string, comments: readonly DraftComment[]): void {
    const { [key]: _, ...others } = this.getSnapshot().lists
    this.patch({ lists: comments.length > 0 ? { ...others, [key]: comments } : others })
  }
}

const isSamePlace = (one: CommentPlace, other: CommentPlace): boolean =>
  one.fileKey === other.fileKey && one.side === other.side && one.from <= other.from && other.to <= one.to

export const DraftCommentsContext = createContext(new DraftComments())

export function commentRef(t: Translator, { side, from, to }: CommentPlace): string {
  if (side === 'file') return t('changes.comment.refFile')
  if (side === 'old') return t('changes.comment.refOld', { line: to })
  return from === to ? t('changes.comment.refLine', { line: to }) : t('changes.comment.refRange', { from, to })
}
