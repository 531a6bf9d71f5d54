/*
 * Carries out the brain's requests that need a person or the desktop. Dialogs and opening go
 * through `gui` to the attached interface, while notifications are raised by `BotNotices`. Paths
 * to open or reveal are first checked against the allowed folders that come with the request. One
 * abort signal, `#closed`, marks the end: after `dispose` new requests fail with "host_closed",
 * and waiting dialogs and path operations are given up.
 */
import type { GuiHostMethods } from '#contract/host/gui.ts'
import type { HostMethods } from '#contract/host/methods.ts'
import type { CallOptions } from '#contract/rpc/calls.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Name, Params, ParamsInput, Result } from '#contract/rpc/tables.ts'
import { untilAborted } from '#platform/base/wait.ts'
import type { Shell } from '#platform/shell/api.ts'

import { openExternalUrl } from '../../interface/externalUrl.ts'
import { allowedFile, selectedFolder } from './allowedFile.ts'
import { BotNotices, type BotNoticeOptions } from './botNotices.ts'

/** Longer than the interface keeps its dialog open, and shorter than the brain waits. */
const PICK_TIMEOUT_MS = 620_000
/**
 * Covers the check of the path and the interface's answer together.
 */
const OPEN_TIMEOUT_MS = 10_000

/** Calls the attached interface; fails with "gui_offline" when there is none. */
export type GuiCall = <Method extends Name<typeof GuiHostMethods>>(
  method: Method,
  params: ParamsInput<typeof GuiHostMethods, Method>,
  options?: CallOptions,
) => Promise<Result<typeof GuiHostMethods, Method>>

type HostParams<Method extends keyof typeof HostMethods> = Params<typeof HostMethods, Method>
type HostResult<Method extends keyof typeof HostMethods> = Result<typeof HostMethods, Method>

/**
 * `notifications` is left out because the constructor takes it from `shell`.
 */
export interface HostCapabilitiesOptions extends Omit<BotNoticeOptions, 'notifications'> {
  readonly shell: Pick<Shell, 'notifications' | 'opener'>
  readonly gui: GuiCall
}

/** What the brain may ask of the person and the desktop. The interface shows the dialogs; what it may open is decided here. */
export class HostCapabilities {
  readonly #options: HostCapabilitiesOptions
  readonly #notices: BotNotices
  readonly #closed = new AbortController()

  constructor(options: HostCapabilitiesOptions) {
    this.#options = options
    this.#notices = new BotNotices({ ...options, notifications: options.shell.notifications })
  }

  /**
   * Null from the dialog is passed on as null. Only an actual choice goes through
   * `selectedFolder`, whose result is what the brain gets.
   */
  async pickFolder(params: HostParams<'host.pickFolder'>): Promise<HostResult<'host.pickFolder'>> {
    const { create, ...options } = params ?? {}
    const path = await this.#pick({ ...options, kind: create ? 'folder-create' : 'folder' })
    return path === null ? null : selectedFolder(path, true)
  }

  pickFile(params: HostParams<'host.pickFile'>): Promise<HostResult<'host.pickFile'>> {
    return this.#pick({ ...params, kind: 'file' })
  }

  pickSkillFile(): Promise<HostResult<'host.skills.pickFile'>> {
    return this.#pick({ kind: 'skill-import' })
  }

  /**
   * Being async turns the error of a closed host into a rejection. `notify` is synchronous and
   * throws it instead.
   */
  async takeSkillDrop(params: HostParams<'host.skills.takeDrop'>): Promise<HostResult<'host.skills.takeDrop'>> {
    this.#requireOpen()
    return this.#options.gui('gui.skills.takeDrop', params)
  }

  async openPath({ path, allowedRoots }: HostParams<'host.openPath'>): Promise<void> {
    await this.#bounded(async () => {
      const file = await allowedFile(path, allowedRoots)
      // The host may have been closed while the file was being checked. `#bounded` stops waiting
      // then but cannot stop this function, so it has to check again before asking the interface.
      this.#requireOpen()
      await this.#options.gui('gui.openPath', { path: file })
    })
    // Reached only after success, so a refused or timed-out path leaves no such entry.
    this.#audit('path.opened')
  }

  async revealPath({ path, allowedRoots }: HostParams<'host.revealPath'>): Promise<void> {
    await this.#bounded(async () => {
      // Unlike `openPath`, this accepts a folder too.
      const file = await allowedFile(path, allowedRoots, { folders: true })
      this.#requireOpen()
      await this.#options.gui('gui.revealPath', { path: file })
    })
    this.#audit('path.revealed')
  }

  /** The interface opens it, so that the browser comes to the front; without one the desktop does. */
  async openExternal({ url }: HostParams<'host.openExternal'>): Promise<void> {
    const { gui, shell, logger } = this.#options
    await openExternalUrl(url, async (address) => {
      try {
        await gui('gui.openExternal', { url: address })
      } catch (error) {
        // Only the certain answer that no interface is attached leads to the desktop. After any
        // other error, such as a timeout, the interface may have opened the link already, and a
        // second attempt could open it twice.
        if (!(error instanceof RpcError) || error.message !== 'gui_offline') throw error
        await shell.opener.openUrl(address)
      }
    }, logger)
  }

  notify(params: HostParams<'host.notify'>): HostResult<'host.notify'> {
    this.#requireOpen()
    return this.#notices.notify(params)
  }

  dispose(): void {
    // The error given here is the reason that `#requireOpen` throws and that waiting operations
    // reject with.
    this.#closed.abort(hostClosed())
    this.#notices.dispose()
  }

  async #pick(params: ParamsInput<typeof GuiHostMethods, 'gui.pick'>): Promise<string | null> {
    this.#requireOpen()
    // The signal lets `dispose` end a dialog request at once instead of after up to 620 seconds.
    return this.#options.gui('gui.pick', params, { timeoutMs: PICK_TIMEOUT_MS, signal: this.#closed.signal })
  }

  #requireOpen(): void {
    this.#closed.signal.throwIfAborted()
  }

  /** Gives up after ten seconds, for example on a network folder that no longer answers. */
  async #bounded(work: () => Promise<void>): Promise<void> {
    this.#requireOpen()
    const timeout = AbortSignal.timeout(OPEN_TIMEOUT_MS)
    try {
      // Ends at the first of three events: the work settles, the host closes or the time runs out.
      // The work itself is not cancelled, only no longer waited for.
      await untilAborted(work(), AbortSignal.any([this.#closed.signal, timeout]))
    } catch (error) {
      // The timeout gets an error of its own, while a closed host or a refused path keeps the
      // original one.
      throw timeout.aborted ? new RpcError(RpcErrorCodes.timeout, 'host_operation_cancelled') : error
    }
  }

  /**
   * The entry names the event but not the path, so file names stay out of it.
   */
  #audit(event: string): void {
    this.#options.logger.info({ module: 'host', event, audit: true })
  }
}

const hostClosed = (): RpcError => new RpcError(RpcErrorCodes.closed, 'host_closed')
