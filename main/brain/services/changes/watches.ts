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
  /** None until the folder is found. */
  watching: readonly Disposable[]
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
    const watched: Watched = { count: (this.#watched.get(key)?.count ?? 0) + 1, watching: [] }
    // The conversation may work in another folder since.
    this.#close(key)
    this.#watched.set(key, watched)
    const [oldest] = this.#watched.keys()
    if (oldest !== undefined && this.#watched.size > MAX_WATCHED) this.#close(oldest)
    const { root, repository } = await openCheckout(this.#brain, target)
    // Whoever asked may have gone by now, or somebody else may have asked since.
    if (this.#watched.get(key) !== watched) return
    const tell = this.teller(target, root.path, 'files')
    watched.watching = [watchFolder(root.path, tell), ...(repository ? [watchHead(repository, tell)] : [])]
  }

  stop(target: ChangesTarget): void {
    const key = keyOf(target)
    const watched = this.#watched.get(key)
    if (watched && --watched.count <= 0) this.#close(key)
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

  #close(key: string): void {
    for (const each of this.#watched.get(key)?.watching ?? []) each[Symbol.dispose]()
    this.#watched.delete(key)
  }

  #end(): void {
    for (const key of this.#watched.keys()) this.#close(key)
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
