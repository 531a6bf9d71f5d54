import { watch } from 'node:fs'

import type { ChangesTarget } from '#contract/changes/target.ts'
import { atMostEvery } from '#platform/base/atMostEvery.ts'
import { dropOldest } from '#platform/base/dropOldest.ts'
import { watchFolder } from '#platform/files/watchFolder.ts'
import type { Repository } from '#platform/git/git.ts'

import type { Brain } from '../../brain.ts'
import { openCheckout } from './checkout.ts'

const MAX_WATCHED = 4
const TELL_MS = 1000
const MAX_TELLERS = 50

interface Watched {
  /** How many pages show it. */
  count: number
  readonly watching: readonly Disposable[]
}

/** Tells the pages of changes in the folders that they show. */
export class Watches {
  readonly #brain: Brain
  /** By what the page asked for: two topics may work in one folder. */
  readonly #watched = new Map<string, Watched>()
  readonly #tellers = new Map<string, () => void>()

  constructor(brain: Brain) {
    this.#brain = brain
    const unsubscribe = brain.activity.onClient((hasClient) => !hasClient && this.#end())
    brain.onStop(async () => {
      unsubscribe()
      this.#end()
    })
  }

  async start(target: ChangesTarget): Promise<void> {
    const key = keyOf(target)
    const { root, repository } = await openCheckout(this.#brain, target)
    const known = this.#watched.get(key)
    // The conversation may work in another folder since.
    if (known) this.#close(key, known)
    const tell = this.teller(target, root.path, 'files')
    const watching = [watchFolder(root.path, tell), ...(repository ? [watchHead(repository, tell)] : [])]
    this.#watched.set(key, { count: (known?.count ?? 0) + 1, watching })
    const [oldest] = this.#watched
    if (oldest && this.#watched.size > MAX_WATCHED) this.#close(...oldest)
  }

  stop(target: ChangesTarget): void {
    const key = keyOf(target)
    const known = this.#watched.get(key)
    if (known && --known.count <= 0) this.#close(key, known)
  }

  /** Tells the pages that look at a folder to read it again. */
  teller(target: ChangesTarget, rootPath: string, reason: 'files' | 'stats'): () => void {
    const { conversationKey, topicId } = target
    const key = `${keyOf(target)} ${reason} ${rootPath}`
    const tell = this.#tellers.get(key) ?? atMostEvery(TELL_MS, () => {
      if (!this.#brain.stopping.aborted) this.#brain.emit('changes.changed', { conversationKey, topicId, rootPath, reason })
    })
    this.#tellers.set(key, tell)
    dropOldest(this.#tellers, MAX_TELLERS)
    return tell
  }

  #close(key: string, { watching }: Watched): void {
    for (const each of watching) each[Symbol.dispose]()
    this.#watched.delete(key)
  }

  #end(): void {
    for (const [key, watched] of this.#watched) this.#close(key, watched)
  }
}

const keyOf = ({ conversationKey, topicId = '', rootId = '' }: ChangesTarget): string => [conversationKey, topicId, rootId].join(' ')

/** What is staged, committed and switched to elsewhere shows in the repository's own files. */
function watchHead({ gitFolder }: Repository, changed: () => void): Disposable {
  const watcher = watch(gitFolder, (_, name) => {
    if (!name?.endsWith('.lock')) changed()
  })
  watcher.on('error', changed)
  return { [Symbol.dispose]: () => watcher.close() }
}
