import type { ChangesStatus } from '#contract/changes/status.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { type BrainPeer, isDisconnected } from '../../base/rpc.ts'
import { perPeer } from '../../base/stores/perPeer.ts'
import { Store } from '../../base/stores/store.ts'
import { keepEqual, keepRecords } from '../../base/stores/unchanged.ts'
import { changesErrorKey } from './errors.ts'
import { type FileRow, fromChangeFile } from './fileRow.ts'

const READ_MS = 30_000
const PAGE = 1000
/** As many as one commit takes. */
const MAX_FILES = 5000
const MAX_SOURCES = 32

export interface SourceState {
  /** Without the files, which are below. */
  readonly status?: Omit<ChangesStatus, 'files'>
  readonly files: readonly FileRow[]
  /** All files are listed, or as many as ever are. */
  readonly isWhole: boolean
  /** Of the last reading; what was read before stays. */
  readonly error?: TextKey | undefined
}

/** What isn't committed in a folder, read once for all that show it, and again when something changes there. */
export class ChangesSource extends Store<SourceState> {
  readonly #peer: BrainPeer
  readonly #target: ChangesTarget
  #users = 0
  #readers = 0
  #reading: AbortController | undefined
  #isOld = false
  #unsubscribe: (() => void) | undefined

  constructor(peer: BrainPeer, target: ChangesTarget) {
    super({ files: [], isWhole: false })
    this.#peer = peer
    this.#target = target
  }

  /** Follows the folder until the returned function is called. Whoever shows just the count needs no files. */
  start(needsFiles: boolean): () => void {
    this.#users += 1
    if (needsFiles) this.#readers += 1
    if (this.#users === 1) this.#follow()
    // A reading that has begun may be for the count alone.
    if (this.#users === 1 || (needsFiles && (this.#reading || !this.getSnapshot().isWhole))) this.refresh()
    return () => {
      this.#users -= 1
      if (needsFiles) this.#readers -= 1
      if (this.#users > 0) return
      this.#unsubscribe?.()
      this.#reading?.abort()
      this.#reading = undefined
      this.#watch(false)
    }
  }

  /** Any number of calls during one reading are answered by one more. */
  readonly refresh = (): void => {
    if (this.#reading) this.#isOld = true
    else void this.#read()
  }

  #follow(): void {
    const { conversationKey, topicId } = this.#target
    this.#watch(true)
    this.#unsubscribe = this.#peer.on('changes.changed', (event) => {
      const isOther = event.conversationKey !== undefined && (event.conversationKey !== conversationKey || (event.topicId !== undefined && event.topicId !== topicId))
      if (isOther || event.reason === 'review') return
      // The conversation works in another folder now.
      if (event.reason === 'folder') {
        this.#watch(false)
        this.#watch(true)
      }
      this.refresh()
    })
  }

  /** Without it the folder is read all the same, and a folder may well not be there yet. */
  #watch(on: boolean): void {
    void this.#peer.call('changes.watch', { ...this.#target, on }).catch(() => {})
  }

  async #read(): Promise<void> {
    const { signal } = (this.#reading = new AbortController())
    do {
      this.#isOld = false
      try {
        await this.#readOnce(signal)
      } catch (error) {
        if (!signal.aborted && !isDisconnected(error)) this.patch({ error: changesErrorKey(error) })
      }
    } while (this.#isOld && !signal.aborted)
    if (!signal.aborted) this.#reading = undefined
  }

  async #readOnce(signal: AbortSignal): Promise<void> {
    const needsFiles = this.#readers > 0
    const ask = (cursor?: string) =>
      this.#peer.call('changes.status', { ...this.#target, limit: needsFiles ? PAGE : 1, ...(cursor !== undefined && { cursor }) }, { signal, timeoutMs: READ_MS })
    const { files, ...status } = await ask()
    let next = status.nextCursor
    while (needsFiles && next !== null && files.length < MAX_FILES) {
      const page = await ask(next)
      files.push(...page.files)
      next = page.nextCursor
    }
    if (signal.aborted) return
    const known = this.getSnapshot()
    const isWhole = needsFiles || next === null
    this.patch({
      status: keepEqual(known.status, status),
      // The count alone takes nothing from the list that somebody saw before.
      files: isWhole ? keepRecords(known.files, files.map(fromChangeFile), ({ key }) => key) : known.files,
      isWhole,
      error: undefined,
    })
  }
}

/** One for each folder that is shown. */
export const sourcesOf = perPeer((peer) => {
  const sources = new Map<string, ChangesSource>()
  return {
    of({ conversationKey, topicId, rootId }: ChangesTarget): ChangesSource {
      const key = JSON.stringify([conversationKey, topicId, rootId])
      const target = { conversationKey, ...(topicId !== undefined && { topicId }), ...(rootId !== undefined && { rootId }) }
      const source = sources.get(key) ?? new ChangesSource(peer, target)
      sources.set(key, source)
      const [oldest] = sources.keys()
      if (sources.size > MAX_SOURCES && oldest !== undefined) sources.delete(oldest)
      return source
    },
  }
})
