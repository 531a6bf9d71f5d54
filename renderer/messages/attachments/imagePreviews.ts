/*
 * Keeps previews of attachments in a map and tells subscribers when one changes. Showing a picture
 * counts a viewer and starts a read if none has run; the returned function takes the viewer off
 * and may drop old entries. Previews and originals share one queue, which limits how many are
 * fetched at a time. Events from the peer make entries outdated: those in sight are read again and
 * the rest are removed. Disposing ends the subscriptions and aborts the preview reads.
 */
import type { Attachment, ImageContent } from '#contract/attachments/attachment.ts'

import type { BrainPeer } from '../../base/rpc.ts'
import { perPeer } from '../../base/stores/perPeer.ts'
import { scaledDown } from './scaledDown.ts'

export type ImagePreview = { state: 'reading' } | { state: 'ready'; source: string } | { state: 'failed' }

interface Entry {
  attachmentId: string
  messageId: string
  preview: ImagePreview
  /** How many places show it. */
  viewers: number
  /**
   * Set while a read is queued or running, and cleared when that read ends unaborted.
   */
  reading?: AbortController | undefined
}

const MAX_READS = 2
const READ_MS = 30_000
/** Those out of sight, by number and by characters. */
const MAX_KEPT = 32
/**
 * Eight addresses of 262,144 characters, the longest that skip scaling, fit exactly.
 */
const MAX_KEPT_LENGTH = 2 * 1024 * 1024

/** Another picture under the same id has another key. */
export const imageKey = ({ id, name, size, width, height }: Attachment): string => JSON.stringify([id, size, width, height, name])

export const dataAddress = ({ mimeType, data }: Pick<ImageContent, 'mimeType' | 'data'>): string => `data:${mimeType};base64,${data}`

/** Small versions of the pictures in conversations: read while they are in sight, and kept for a while after that. */
export class ImagePreviews {
  readonly #peer: BrainPeer
  /** The one that was seen last is the last. */
  readonly #entries = new Map<string, Entry>()
  readonly #listeners = new Set<() => void>()
  readonly #waiting: (() => void)[] = []
  readonly #subscriptions: readonly (() => void)[]
  #reads = 0

  constructor(peer: BrainPeer) {
    this.#peer = peer
    this.#subscriptions = [
      peer.on('chat.attachments', ({ messageId, attachments }) => {
        const keys = new Set(attachments.map(imageKey))
        this.#renew((key, entry) => entry.messageId === messageId && !keys.has(key))
      }),
      peer.on('permissions.changed', () => this.#renew(() => true)),
    ]
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  peek(key: string): ImagePreview | undefined {
    return this.#entries.get(key)?.preview
  }

  /** Reads the picture and keeps it until the returned function is called, at least. */
  show(attachment: Attachment, messageId: string): () => void {
    const key = imageKey(attachment)
    const entry = this.#entries.get(key) ?? { attachmentId: attachment.id, messageId, preview: { state: 'reading' }, viewers: 0 }
    entry.viewers += 1
    // Setting a key that exists would leave it in its old place; deleting it first moves it to the
    // end, which the forgetting relies on.
    this.#entries.delete(key)
    this.#entries.set(key, entry)
    // A failed entry is not read again here; that takes a retry or a renewal.
    if (entry.preview.state === 'reading' && !entry.reading) void this.#read(entry)
    // Each caller must call this once, as every call takes one viewer off.
    return () => {
      entry.viewers -= 1
      if (entry.viewers > 0) return
      // An unfinished or failed preview is not worth keeping, and without its entry the next show
      // starts a fresh read.
      if (entry.preview.state !== 'ready') {
        entry.reading?.abort()
        // After a disposal the key may belong to a newer entry, which has to stay.
        if (this.#entries.get(key) === entry) this.#entries.delete(key)
      }
      this.#forgetOldest()
    }
  }

  /** Reads a picture once more whose preview failed or could not be drawn. */
  retry(attachment: Attachment): void {
    const entry = this.#entries.get(imageKey(attachment))
    if (entry) void this.#read(entry)
  }

  fail(attachment: Attachment): void {
    const entry = this.#entries.get(imageKey(attachment))
    if (entry) this.#change(entry, { state: 'failed' })
  }

  /** The whole picture, which is not kept. */
  original({ id }: Attachment, signal: AbortSignal): Promise<ImageContent> {
    return this.#inTurn(() => this.#peer.call('chat.attachment', { id }, { signal, timeoutMs: READ_MS }), signal)
  }

  dispose(): void {
    for (const unsubscribe of this.#subscriptions) unsubscribe()
    for (const { reading } of this.#entries.values()) reading?.abort()
    this.#entries.clear()
  }

  async #read(entry: Entry): Promise<void> {
    // Ending the former read first means only the latest one may write its result to the entry.
    entry.reading?.abort()
    const reading = (entry.reading = new AbortController())
    this.#change(entry, { state: 'reading' })
    const { signal } = reading
    let preview: ImagePreview
    try {
      const call = () => this.#peer.call('chat.attachmentPreview', { id: entry.attachmentId }, { signal, timeoutMs: READ_MS })
      // Scaling happens inside the turn, so the limit holds for decoding as well as for fetching.
      // A picture that cannot be decoded counts as failed.
      preview = { state: 'ready', source: await this.#inTurn(async () => scaledDown(dataAddress(await call())), signal) }
    } catch {
      preview = { state: 'failed' }
    }
    // Whoever aborted has already replaced the read or removed the entry, so nothing is written.
    if (signal.aborted) return
    entry.reading = undefined
    this.#change(entry, preview)
  }

  async #inTurn<Result>(operation: () => Promise<Result>, signal: AbortSignal): Promise<Result> {
    // A loop, because another caller can take the free place before the woken one runs; that one
    // then queues again.
    while (this.#reads >= MAX_READS) {
      await new Promise<void>((resolve) => this.#waiting.push(resolve))
    }
    this.#reads += 1
    try {
      // An operation aborted while it waited still gets its turn, but throws here before calling
      // the peer, and the finally block wakes the next.
      signal.throwIfAborted()
      return await operation()
    } finally {
      this.#reads -= 1
      this.#waiting.shift()?.()
    }
  }

  #renew(isOutdated: (key: string, entry: Entry) => boolean): void {
    for (const [key, entry] of this.#entries) {
      if (!isOutdated(key, entry)) continue
      if (entry.viewers > 0) void this.#read(entry)
      else this.#entries.delete(key)
    }
  }

  #forgetOldest(): void {
    // Newest first, so the limits hit the oldest. Dropped entries still count towards the length:
    // once it is passed, all older ones go too.
    const kept = [...this.#entries].filter(([, { viewers }]) => viewers === 0).reverse()
    let length = 0
    kept.forEach(([key, { preview }], index) => {
      length += preview.state === 'ready' ? preview.source.length : 0
      if (index >= MAX_KEPT || length > MAX_KEPT_LENGTH) this.#entries.delete(key)
    })
  }

  #change(entry: Entry, preview: ImagePreview): void {
    // The preview is replaced, not altered, so a subscriber can tell a change by identity.
    entry.preview = preview
    for (const listener of this.#listeners) listener()
  }
}

export const imagePreviews = perPeer((peer) => new ImagePreviews(peer), (previews) => previews.dispose())
