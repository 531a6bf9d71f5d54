/*
 * Writes earlier versions of files back under a journal in the store, which holds a state for each
 * item and one for the whole restore. A new restore is journalled as an intent, its items are put
 * back one after another, and the final state is derived from theirs. The set of active ids tells
 * restores at work in this process from those cut off, which can be settled, checked against the
 * disk or taken up again. Restores wait for each other in one serial queue.
 */
import { createHash } from 'node:crypto'
import { join, relative } from 'node:path'

import type { FileRestore } from '#contract/changes/checkpoint.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { ExecError } from '#platform/base/execError.ts'
import { isInside } from '#platform/base/isInside.ts'
import { createSerialQueue, type SerialQueue } from '#platform/base/serialQueue.ts'
import { errorCode } from '#platform/base/systemError.ts'
import { changeFile, type FileVersion, readVersion } from '#platform/files/changeFile.ts'
import type { CheckpointImage } from '#store/files/checkpointImage.ts'
import type { StoredCheckpoint } from '#store/files/fileCheckpointsRepo.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import { unfinishedNotes } from './unfinishedNotes.ts'
import type { Versions } from './versions.ts'

type Item = FileRestore['items'][number]
type Outcome = Pick<Item, 'state' | 'reason'>

export interface RestoreRequest {
  /** The restore's id: asked for again, it is the same one. */
  readonly requestId: string
  /**
   * The version of the checkpoint that the choice was made from; with any other the request is
   * refused.
   */
  readonly expectedVersion: number
  readonly itemIds: readonly string[]
}

/**
 * Puts files back to what they were before a run. Each is journalled, and is at any moment the old one or the new one, so a
 * restore that a crash cuts off can be taken up again.
 */
export class Restorer {
  readonly #brain: Brain
  readonly #versions: Versions
  readonly #inTurn: SerialQueue = createSerialQueue()
  /** Those that this process works on. All others that aren't settled were cut off. */
  readonly #active = new Set<string>()

  constructor(brain: Brain, versions: Versions) {
    this.#brain = brain
    this.#versions = versions
  }

  async restore(checkpoint: StoredCheckpoint, { requestId, expectedVersion, itemIds }: RestoreRequest): Promise<FileRestore> {
    // This comes before the check for staleness, so a repeated request gets its answer from the
    // journal even when the checkpoint has expired since.
    const known = this.get(requestId)
    if (known) return known
    // An id given twice makes one item: a, a, b is journalled as a and b.
    const chosen = new Set(itemIds)
    const isKnown = itemIds.every((id) => checkpoint.images.has(id))
    // A single unknown id refuses the whole request, before anything is journalled or written.
    if (checkpoint.state === 'expired' || checkpoint.version !== expectedVersion || !isKnown) throw new RpcError(RpcErrorCodes.invalidParams, 'checkpoint_stale')
    const now = new Date().toISOString()
    // Journalled before the first file is touched, so a crash from here on leaves a trace to go on
    // from.
    this.#journal.intent({
      id: requestId, checkpointId: checkpoint.id, state: 'intent', createdAt: now, updatedAt: now,
      recoveryPath: this.#versions.replacedFolder(checkpoint, requestId),
      items: [...chosen].map((itemId) => ({ itemId, state: 'pending' })),
    })
    // Nothing is awaited between the intent and the moment #run marks the id as active. Otherwise
    // get could take this new restore for one that was cut off.
    return this.#run(requestId, checkpoint)
  }

  /** Goes on with what is left of a restore. */
  async resume(id: string, checkpoint: StoredCheckpoint): Promise<FileRestore> {
    return this.#active.has(id) ? this.#stored(id) : this.#run(id, checkpoint)
  }

  /** Finds out how far a restore came that was cut off, and writes no file. */
  async recover(id: string, checkpoint: StoredCheckpoint): Promise<FileRestore> {
    const restore = this.#stored(id)
    if (this.#active.has(id)) return restore
    for (const { itemId, state } of restore.items) {
      const path = pathOf(checkpoint, itemId)
      if (state === 'restored' || state === 'conflict' || path === undefined) continue
      const before = checkpoint.images.get(itemId)?.before ?? null
      // A match means that the crash came between writing the file and journalling it, so only the
      // entry is made up for.
      if (isSame(await readVersion(path).catch(() => undefined), before)) this.#journal.item(id, itemId, 'restored')
    }
    return this.#settle(id)
  }

  /** Whether a file is still what the run left, or is again what it was before the run. */
  async isAsLeft(checkpoint: StoredCheckpoint, itemId: string): Promise<boolean> {
    const path = pathOf(checkpoint, itemId)
    const images = checkpoint.images.get(itemId)
    if (path === undefined || !images) return false
    try {
      const present = await readVersion(path)
      return isSame(present, images.after) || isSame(present, images.before)
    } catch {
      // A file that can't be read can't be compared, so it counts as changed.
      return false
    }
  }

  /** A restore with its true state. */
  get(id: string): FileRestore | undefined {
    const restore = this.#journal.restore(id)
    const isCutOff = restore && ['intent', 'running'].includes(restore.state) && !this.#active.has(id)
    return isCutOff ? this.#settle(id) : restore
  }

  async #run(id: string, checkpoint: StoredCheckpoint): Promise<FileRestore> {
    // Marked before it waits in the queue, as a restore that only waits its turn must not look cut
    // off.
    this.#active.add(id)
    try {
      await this.#inTurn(async () => {
        this.#journal.settle(id, 'running')
        for (const { itemId, state } of this.#stored(id).items) {
          // Only finished items are skipped. One that ended in a conflict is tried again on
          // resuming, as its cause may be gone by then.
          if (state === 'restored') continue
          if (this.#brain.stopping.aborted) break
          const outcome = await this.#putBack(checkpoint, itemId, this.#stored(id).recoveryPath)
          // Journalled after each file, so a crash loses at most the entry of the last one. Doing
          // that one again is harmless, because its old version is accepted as present.
          this.#journal.item(id, itemId, outcome.state, outcome.reason)
        }
      })
    } finally {
      // If the work above throws, the restore leaves the set unsettled, and the next get settles
      // it.
      this.#active.delete(id)
    }
    return this.#settle(id)
  }

  async #putBack(checkpoint: StoredCheckpoint, itemId: string, recoveryPath: string): Promise<Outcome> {
    const path = pathOf(checkpoint, itemId)
    const images = checkpoint.images.get(itemId)
    const isRestorable = checkpoint.items.some(({ id, restorable }) => id === itemId && restorable)
    if (path === undefined || !images || !isRestorable) return { state: 'conflict', reason: 'unsafe_path' }
    const { before, after } = images
    try {
      const bytes = before ? await this.#versions.read(checkpoint, before.blob) : undefined
      // Undefined bytes otherwise mean that there was no file before the run. Lost bytes have to
      // stop here, or they would pass for that.
      if (before && !bytes) return { state: 'conflict', reason: 'unsafe_path' }
      // The path for aside mirrors where the file lay: with the root /work, /work/src/a.ts becomes
      // src/a.ts in the recovery folder. A file outside the root keeps its whole path, less the
      // colons.
      await changeFile(path, {
        // The comparison is made on the version that changeFile hands over, not on one read
        // earlier, so that later edits by others end as a conflict instead of being overwritten.
        make: (present) => {
          // After a crash the file may be the old one already.
          if (!isSame(present, before) && !isSame(present, after)) throw new ExecError('file_conflict')
          return bytes
        },
        mode: before?.mode,
        aside: join(recoveryPath, isInside(checkpoint.root, path) ? relative(checkpoint.root, path) : path.replaceAll(':', '')),
        notes: unfinishedNotes(this.#brain.dataDir),
        signal: this.#brain.stopping,
      })
      return { state: 'restored' }
    } catch (error) {
      return this.#outcomeOf(error)
    }
  }

  #outcomeOf(error: unknown): Outcome {
    // Asked first, since stopping can surface as any kind of error and must not be reported as a
    // conflict.
    if (this.#brain.stopping.aborted) return { state: 'interrupted' }
    const code = errorCode(error) ?? ''
    if (error instanceof ExecError) return { state: 'conflict', reason: error.code === 'file_conflict' ? 'file_changed' : 'unsafe_path' }
    if (['EBUSY', 'ETXTBSY'].includes(code)) return { state: 'conflict', reason: 'file_in_use' }
    // Something else lies there now.
    if (['EISDIR', 'ENOTDIR', 'EINVAL'].includes(code)) return { state: 'conflict', reason: 'file_changed' }
    // What gets here is no known conflict. It is logged, and the item stays open to another try.
    logFault(this.#brain, { module: 'files', event: 'restore_failed', code }, error)
    return { state: 'interrupted' }
  }

  #settle(id: string): FileRestore {
    this.#journal.finishPending(id)
    const states = new Set(this.#stored(id).items.map(({ state }) => state))
    // Interrupted outweighs conflict, as there is still something to go on with: restored,
    // conflict and interrupted give interrupted, restored and conflict give conflict.
    this.#journal.settle(id, states.has('interrupted') ? 'interrupted' : states.has('conflict') ? 'conflict' : 'done')
    return this.#stored(id)
  }

  #stored(id: string): FileRestore {
    const restore = this.#journal.restore(id)
    if (!restore) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_restore')
    return restore
  }

  get #journal() {
    return this.#brain.store.fileCheckpoints
  }
}

const pathOf = ({ items }: StoredCheckpoint, itemId: string): string | undefined => items.find(({ id }) => id === itemId)?.path

function isSame(present: FileVersion | undefined, image: CheckpointImage | null): boolean {
  // No file matches no image; a file on one side only is a difference.
  if (!present || !image) return !present && !image
  // The length is compared first, which spares hashing most changed files and also keeps a version
  // without bytes away from the hash.
  return present.bytes?.length === image.bytes && createHash('sha256').update(present.bytes).digest('hex') === image.hash
}
