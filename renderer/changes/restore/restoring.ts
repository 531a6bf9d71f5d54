/*
 * Holds the state of restoring one run's files and talks to the brain about it. `open` starts
 * reading and listens for events; reads fill in roots, checkpoint and receipts, while `restore`
 * and `resume` run one at a time through `#work` and end in `#accept`. A request is stored in the
 * shared `RestoreRequests` before it is sent and leaves it only with a refusal or a settled
 * receipt, so another instance for the same run can repeat it. Two abort signals guard the state:
 * one for the current read, one for the time between opening and closing.
 */
import type { FileCheckpoint, FileRestore } from '#contract/changes/checkpoint.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { type BrainPeer, isDisconnected } from '../../base/rpc.ts'
import { Store } from '../../base/stores/store.ts'
import { isSettled, mergeRestoreReceipts } from './receipts.ts'
import type { RestoreRequest, RestoreRequests } from './requests.ts'

const READ_MS = 15_000
const RESTORE_MS = 120_000
const RELOAD_MS = 250
const PAGE = 20

export interface CheckpointRoot {
  /**
   * Compared with the checkpoint's id, and passed as such when the checkpoint is read; `rootId` is
   * what goes into the target.
   */
  readonly id: string
  readonly rootId: string
  readonly root: string
}

interface RestoringState {
  /** The folders that the run changed files in. */
  roots: readonly CheckpointRoot[]
  checkpoint?: FileCheckpoint | undefined
  /** Newest first. */
  receipts: readonly FileRestore[]
  /** What came of the last restore that was asked for here. */
  outcome?: FileRestore | undefined
  /** Paths that the person ticked. */
  chosen: ReadonlySet<string>
  isReading: boolean
  isWorking: boolean
  isConfirming: boolean
  /** Sent without an answer that settles it. */
  pending?: RestoreRequest | undefined
  error?: TextKey | undefined
}

interface Connection {
  peer: BrainPeer
  target: ChangesTarget
  runId: string
  requests: RestoreRequests
}

const nothing: ReadonlySet<string> = new Set()

/** Takes back what one run did to files, as far as the person chooses. */
export class Restoring extends Store<RestoringState> {
  readonly #connection: Connection
  /**
   * Renewed by each `open` and aborted on closing. Answers that arrive after that no longer touch
   * the state.
   */
  #lifetime = new AbortController()
  #reading = new AbortController()
  /**
   * The root that the person picked, by its checkpoint id. It outlasts reloads, so a background
   * read doesn't jump back to the default root.
   */
  #picked: string | undefined

  constructor(connection: Connection) {
    super({ roots: [], receipts: [], chosen: nothing, isReading: true, isWorking: false, isConfirming: false })
    this.#connection = connection
  }

  /** Reads and follows the run's checkpoints until the returned function is called. */
  open(): () => void {
    const { peer, runId } = this.#connection
    this.#lifetime = new AbortController()
    let timer: ReturnType<typeof setTimeout> | undefined
    const hear = (event: { runId?: string | null | undefined }): void => {
      // Events of other runs, and those without a run id, are ignored.
      if (event.runId !== runId) return
      clearTimeout(timer)
      // Each event restarts the wait, so a burst leads to one read: events at 0, 100 and 200 ms
      // reload once, at about 450 ms.
      timer = setTimeout(() => void this.reload(), RELOAD_MS)
    }
    // What a run did can be taken back once it has ended.
    const subscriptions = [peer.on('changes.changed', hear), peer.on('chat.done', hear), peer.on('chat.error', hear)]
    void this.reload()
    return () => {
      clearTimeout(timer)
      for (const unsubscribe of subscriptions) unsubscribe()
      this.#reading.abort()
      this.#lifetime.abort()
      // `#work` leaves the state alone once its signal is aborted, so the flag has to be reset
      // here. Otherwise a store opened again would refuse all further work.
      this.patch({ isWorking: false })
    }
  }

  readonly reload = async (): Promise<void> => {
    // A newer read replaces the one under way. The old one sees its own signal aborted and neither
    // patches its result nor ends `isReading`.
    this.#reading.abort()
    const { signal } = (this.#reading = new AbortController())
    this.patch({ isReading: true, error: undefined })
    try {
      const found = await this.#read(signal)
      if (signal.aborted) return
      this.patch(found)
      // The answer to a pending request may have got lost while its receipt is already listed.
      // Finding it here settles the request without sending it again.
      const answered = found.receipts?.find(({ id }) => id === this.getSnapshot().pending?.requestId)
      if (answered) this.#accept(answered)
    } catch (error) {
      // A lost connection is not reported as an error here.
      if (!signal.aborted && !isDisconnected(error)) this.patch({ error: 'managed.error' })
    } finally {
      if (!signal.aborted) this.patch({ isReading: false })
    }
  }

  readonly pickRoot = (id: string): void => {
    this.#picked = id
    // Receipts are emptied because `#read` merges new ones into those held, which would mix the
    // restores of two checkpoints.
    this.patch({ checkpoint: undefined, receipts: [], outcome: undefined, chosen: nothing, isConfirming: false })
    void this.reload()
  }

  readonly choose = (paths: readonly string[], isChosen: boolean): void => {
    const { chosen, pending } = this.getSnapshot()
    // While a request is pending the ticks mirror its files, and changing them would show
    // something other than what is sent again.
    if (pending) return
    const next = new Set(chosen)
    for (const path of paths) {
      if (isChosen) next.add(path)
      else next.delete(path)
    }
    // A changed choice needs a new confirmation, since the old one was given for other files.
    this.patch({ chosen: next, isConfirming: false })
  }

  readonly confirm = (isConfirming: boolean): void => this.patch({ isConfirming })

  /** Restores these files, or asks again for what no answer came to. */
  readonly restore = (paths: readonly string[]): Promise<void> =>
    this.#work(async (target, signal) => {
      const { checkpoint } = this.getSnapshot()
      if (!checkpoint) return undefined
      const wanted = new Set(paths)
      const itemIds = checkpoint.items.filter(({ path }) => wanted.has(path)).map(({ id }) => id)
      const { requests, peer } = this.#connection
      const key = this.#key(checkpoint.id)
      // A held request goes before the paths passed in, so a repeat keeps its request id, version
      // and items. Nothing comes back when none of the paths is in the checkpoint or when `begin`
      // finds too many requests waiting.
      const pending = requests.get(key) ?? (itemIds.length > 0 ? requests.begin(key, { id: checkpoint.id, expectedVersion: checkpoint.version, itemIds }) : undefined)
      if (!pending) throw new Error('restore_request_unavailable')
      this.patch({ pending })
      try {
        return await peer.call('changes.checkpoints.restore', { target, ...pending }, { signal, timeoutMs: RESTORE_MS })
      } catch (error) {
        // What was refused has not begun, and would be refused for ever.
        if (!signal.aborted && isRefusal(error)) {
          requests.clear(key, pending.requestId)
          this.patch({ pending: undefined, isConfirming: false })
        }
        // Passed on so that `#work` sets the error text. After a timeout, for instance, `pending`
        // stays, and the next press sends the same request id.
        throw error
      }
    })

  readonly resume = (restoreId: string): Promise<void> =>
    this.#work((target, signal) => this.#connection.peer.call('changes.checkpoints.resume', { target, restoreId }, { signal, timeoutMs: RESTORE_MS }))

  /** One thing at a time. */
  async #work(restore: (target: ChangesTarget, signal: AbortSignal) => Promise<FileRestore | undefined>): Promise<void> {
    const { signal } = this.#lifetime
    // The flag is set synchronously right after this check, so a second press in the same moment
    // already ends here.
    if (this.getSnapshot().isWorking || signal.aborted) return
    this.patch({ isWorking: true, error: undefined })
    try {
      const receipt = await restore(this.#target(), signal)
      if (!signal.aborted && receipt) this.#accept(receipt)
    } catch (error) {
      if (!signal.aborted) this.patch({ error: errorKey(error) })
      // `reload` clears the error when it starts, so it is set again afterwards. The fresh read
      // brings the checkpoint's current version for the next request.
      if (!signal.aborted && isStale(error)) await this.reload().then(() => this.patch({ error: errorKey(error) }))
    } finally {
      if (!signal.aborted) this.patch({ isWorking: false })
    }
  }

  async #read(signal: AbortSignal): Promise<Partial<RestoringState>> {
    const { peer, target, runId, requests } = this.#connection
    const options = { signal, timeoutMs: READ_MS }
    const roots = await peer.call('changes.checkpoints.forRun', { target, runId }, options)
    // The picked root goes first, then the one the target names, then the first in the list.
    const root = roots.find(({ id }) => id === this.#picked) ?? roots.find(({ rootId }) => rootId === target.rootId) ?? roots[0]
    if (!root) return { roots, checkpoint: undefined }
    const inRoot = { ...target, rootId: root.rootId }
    const [checkpoint, { items }] = await Promise.all([
      peer.call('changes.checkpoints.get', { target: inRoot, id: root.id }, options),
      peer.call('changes.checkpoints.restores', { target: inRoot, id: root.id, limit: PAGE }, options),
    ])
    // Guards against showing or restoring another run's files. Throwing here leaves the state as
    // it was, and `reload` shows the general error.
    if (checkpoint.runId !== runId || items.some(({ checkpointId }) => checkpointId !== root.id)) throw new Error('checkpoint_scope_mismatch')
    const pending = requests.get(this.#key(root.id))
    const asked = new Set(pending?.itemIds)
    // `pending` is set even when undefined, which removes one that is no longer held. `chosen` is
    // included only with a pending request; without one, the person's ticks survive the read.
    return {
      roots, checkpoint, pending,
      receipts: mergeRestoreReceipts(this.getSnapshot().receipts, items),
      ...(pending && { chosen: new Set(checkpoint.items.filter(({ id }) => asked.has(id)).map(({ path }) => path)) }),
    }
  }

  #accept(receipt: FileRestore): void {
    const { outcome, receipts, checkpoint, pending } = this.getSnapshot()
    // A late answer must not undo a newer one about the same restore: an outcome updated at 08:05
    // stays when a receipt from 08:03 arrives. A receipt of another restore does replace it.
    const isOlder = outcome?.id === receipt.id && outcome.updatedAt > receipt.updatedAt
    this.patch({ outcome: isOlder ? outcome : receipt, receipts: mergeRestoreReceipts(receipts, [receipt]), isConfirming: false })
    // With `intent` or `running` the request is kept, so that it can be asked about again.
    if (!checkpoint || !isSettled(receipt)) return
    this.#connection.requests.clear(this.#key(checkpoint.id), receipt.id)
    // A resumed restore may be a different one than the pending request, which then has to stay.
    this.patch({ chosen: nothing, pending: pending?.requestId === receipt.id ? undefined : pending })
  }

  /** Of the folder whose checkpoint is shown. */
  #target(): ChangesTarget {
    const { roots, checkpoint } = this.getSnapshot()
    // Without a matching root the connection's own target is used unchanged.
    const rootId = roots.find(({ id }) => id === checkpoint?.id)?.rootId
    return { ...this.#connection.target, ...(rootId !== undefined && { rootId }) }
  }

  /**
   * Built from values that stay the same across instances, so a pane opened anew finds the earlier
   * request. The JSON array keeps neighbouring parts from running together.
   */
  #key(checkpointId: string): string {
    const { target, runId } = this.#connection
    return JSON.stringify([target.conversationKey, runId, checkpointId])
  }
}

/** Without an answer nobody knows whether it has begun. */
const isRefusal = (error: unknown): boolean =>
  error instanceof RpcError && error.code !== RpcErrorCodes.timeout && error.code !== RpcErrorCodes.closed && error.code !== RpcErrorCodes.internal

/**
 * Told by the message, not by the code.
 */
const isStale = (error: unknown): boolean => error instanceof RpcError && error.message === 'checkpoint_stale'

function errorKey(error: unknown): TextKey {
  if (isStale(error)) return 'changes.error.changes_stale'
  return error instanceof RpcError && error.message === 'changes_busy' ? 'changes.error.changes_busy' : 'managed.error'
}
