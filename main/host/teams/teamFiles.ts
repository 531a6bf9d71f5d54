/*
 * Lets a person pick a team archive to import or a place to save one, and does the file work that
 * follows. Both go through #choose, which opens the dialog, bounds the wait and turns failures
 * into RPC errors. An import takes two calls: pickFile leaves a short-lived grant for the
 * inspected file, and read spends it. A save does everything in one call. Cancelling or opening
 * another dialog drops the grant and aborts work tied to the former dialog.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { TEAM_ARCHIVE_MAX_BYTES } from '#contract/teams/limits.ts'
import { untilAborted } from '#platform/base/wait.ts'

import type { Host } from '../host.ts'
import { inspectTeamFile, type PickedFile, readTeamFile, saveTeamFile } from './teamFile.ts'

const DIALOG_MS = 600_000
/** Longer than the dialog is waited for here. */
const GUI_TIMEOUT_MS = 620_000
const FILE_MS = 20_000
const GRANT_MS = 30_000
const ZIP_SIGNATURE = 0x04034b50

interface Choice {
  readonly kind: 'team-open' | 'team-save'
  readonly defaultName?: string
}

/** Imports and exports teams: one dialog at a time, and nothing is read or written but what the person chose in it. */
export class TeamFiles {
  readonly #host: Pick<Host, 'gui' | 'closing' | 'logger'>
  #dialog = new AbortController()
  #busy = false
  #grant: { picked: PickedFile; until: number } | undefined

  constructor(host: Pick<Host, 'gui' | 'closing' | 'logger'>) {
    this.#host = host
  }

  pickFile(): Promise<string | null> {
    return this.#choose({ kind: 'team-open' }, async (path) => {
      const picked = await inspectTeamFile(path)
      this.#grant = { picked, until: performance.now() + GRANT_MS }
      return picked.path
    })
  }

  /** Whatever comes of it, the choice is used up. */
  async read(file: string): Promise<string> {
    this.#host.closing.throwIfAborted()
    const grant = this.#grant
    this.#grant = undefined
    // With no grant the left side is undefined, which equals no string, so this also covers a read
    // without a pick before it.
    if (grant?.picked.path !== file || performance.now() >= grant.until) throw invalid('team_selection_required')
    // The controller is still that of the last dialog, so cancel() or a new dialog also stops a
    // read under way.
    const signal = AbortSignal.any([this.#dialog.signal, AbortSignal.timeout(FILE_MS)])
    return (await readTeamFile(grant.picked, signal).catch(() => refuse())).toString('base64')
  }

  async save(archive: string, defaultName?: string): Promise<boolean> {
    const bytes = Buffer.from(archive, 'base64')
    // The length is tested first because readUInt32LE throws on fewer than four bytes. Read
    // little-endian, the bytes 50 4b 03 04 give 0x04034b50. A bad archive is refused here before
    // any dialog opens.
    if (bytes.length < 4 || bytes.length > TEAM_ARCHIVE_MAX_BYTES || bytes.readUInt32LE() !== ZIP_SIGNATURE) refuse()
    const saved = await this.#choose({ kind: 'team-save', ...(defaultName !== undefined && { defaultName }) }, async (path, signal) => {
      await saveTeamFile(path, bytes, signal)
      this.#host.logger.info({ module: 'host', event: 'team.exported', audit: true })
      return true
    })
    return saved ?? false
  }

  cancel(): void {
    this.#dialog.abort()
    this.#grant = undefined
  }

  async #choose<Result>(request: Choice, finish: (path: string, signal: AbortSignal) => Promise<Result>): Promise<Result | null> {
    const { gui, closing } = this.#host
    closing.throwIfAborted()
    if (this.#busy) throw new RpcError(RpcErrorCodes.busy, 'team_picker_busy')
    // Comes after the busy test, so that a refused second request leaves the open dialog and its
    // caller alone.
    this.cancel()
    this.#dialog = new AbortController()
    const bound = AbortSignal.any([this.#dialog.signal, closing, AbortSignal.timeout(DIALOG_MS)])
    this.#busy = true
    // The dialog stays open when nobody waits for it any more, and no other can open before it has closed.
    const chosen = gui('gui.pick', request, { timeoutMs: GUI_TIMEOUT_MS }).finally(() => {
      this.#busy = false
    })
    try {
      const path = await untilAborted(chosen, bound).catch((error: unknown) => {
        // A cancel, the closing host and the time limit all reach the caller as team_cancelled.
        throw bound.aborted ? new RpcError(RpcErrorCodes.closed, 'team_cancelled') : error
      })
      return path === null ? null : await finish(path, AbortSignal.any([bound, AbortSignal.timeout(FILE_MS)]))
    } catch (error) {
      this.cancel()
      throw error instanceof RpcError ? error : invalid('team_file_invalid')
    }
  }
}

const invalid = (reason: string): RpcError => new RpcError(RpcErrorCodes.invalidParams, reason)

function refuse(): never {
  throw invalid('team_file_invalid')
}
