import { isNewerRelease, type UpdateManifest } from '#contract/app/release.ts'
import { type DesktopUpdateAction, type DesktopUpdateReason, type DesktopUpdateState, type ReleaseNotes, ReleaseNotesSchema } from '#contract/desktop/updates.ts'
import { Emitter } from '#platform/base/event.ts'

import type { Logger } from '../../log/logger.ts'
import type { UpdateClient } from './updateClient.ts'

export interface AppUpdaterOptions {
  logger: Logger
  currentVersion: string
  blocker: DesktopUpdateReason | undefined
  /** Without a reason against it, this may still be a kind of build that only its installer replaces. */
  installable: boolean
  client: Pick<UpdateClient, 'latest' | 'download' | 'install'>
  /** Stops the owner, which runs from the files that are to be replaced. False when that can't be now. */
  shutdown: () => Promise<boolean>
  /** Ends this process and starts what lies in its place then. */
  relaunch: () => void
}

const FIRST_CHECK_MS = 60_000
const CHECK_INTERVAL_MS = 4 * 3_600_000
const MAX_NOTES = 20_000
const BUSY: ReadonlySet<DesktopUpdateState['phase']> = new Set(['checking', 'downloading', 'downloaded', 'installing'])

/** Looks for releases by itself, but downloads and installs only what the person asks for. */
export class AppUpdater {
  readonly #options: AppUpdaterOptions
  readonly #changed = new Emitter<DesktopUpdateState>()
  readonly #lifetime = new AbortController()
  /** Not shown again by itself before the next start. */
  readonly #putOff = new Set<string>()
  #state: DesktopUpdateState
  #release: UpdateManifest | undefined
  #download: AbortController | undefined
  #timer: NodeJS.Timeout | undefined

  readonly onChange = this.#changed.event

  constructor(options: AppUpdaterOptions) {
    this.#options = options
    const { currentVersion, blocker, installable } = options
    this.#state = { phase: 'idle', currentVersion, installable: installable && !blocker, ...(blocker && { reason: blocker }), notice: false }
  }

  get state(): DesktopUpdateState {
    return this.#state
  }

  /** A downloaded release takes its place when the application ends. */
  get installPending(): boolean {
    return this.#state.phase === 'downloaded' || this.#state.phase === 'installing'
  }

  start(): void {
    if (this.#options.blocker === 'dev' || this.#lifetime.signal.aborted) return
    const next = (delayMs: number): void => {
      this.#timer = setTimeout(() => {
        next(CHECK_INTERVAL_MS)
        void this.#check('automatic')
      }, delayMs)
    }
    next(FIRST_CHECK_MS)
  }

  async run(action: DesktopUpdateAction['action']): Promise<DesktopUpdateState> {
    switch (action) {
      case 'state': break
      case 'check': await this.#check('manual'); break
      // Its progress is told as it comes.
      case 'download': void this.#fetch(); break
      case 'cancel': this.#download?.abort(); break
      case 'install': await this.#install(); break
      case 'dismiss': this.#dismiss()
    }
    return this.#state
  }

  dispose(): void {
    clearTimeout(this.#timer)
    this.#changed.clear()
    this.#lifetime.abort()
    if (this.#state.phase !== 'downloaded') return
    try {
      this.#options.client.install()
    } catch {
      this.#options.logger.warn('Update could not be installed at the exit')
    }
  }

  async #check(kind: 'automatic' | 'manual'): Promise<void> {
    const { blocker, client, currentVersion, logger } = this.#options
    if (BUSY.has(this.#state.phase) || blocker === 'dev') return
    const before = this.#state
    this.#set({ phase: 'checking', error: undefined })
    try {
      const release = await client.latest(this.#lifetime.signal)
      if (!release) logger.info('Update check: no release feed for this platform')
      if (!release || !isNewerRelease(release.version, currentVersion)) {
        this.#release = undefined
        return this.#set({ phase: 'current', version: undefined, notes: undefined, percent: undefined, notice: false })
      }
      this.#release = release
      const { version } = release
      logger.info(`Update ${version} found (${kind} check)`)
      const notice = kind === 'automatic' ? !this.#putOff.has(version) : this.#state.notice
      this.#set({ phase: 'available', version, notes: parseNotes(release.notes), percent: undefined, notice })
    } catch (error) {
      if (this.#lifetime.signal.aborted) return
      logger.warn(`Update check failed (${codeOf(error)})`)
      // Nobody has asked, so nobody is told.
      this.#set(kind === 'automatic' ? before : { phase: 'error', error: 'network' })
    }
  }

  async #fetch(): Promise<void> {
    const { client, logger } = this.#options
    const { phase, error, installable } = this.#state
    const release = this.#release
    if (!installable || !release || !(phase === 'available' || (phase === 'error' && error === 'download'))) return
    const download = new AbortController()
    this.#download = download
    const signal = AbortSignal.any([download.signal, this.#lifetime.signal])
    this.#set({ phase: 'downloading', percent: 0, error: undefined })
    try {
      await client.download(release, (percent) => this.#progress(Math.floor(percent)), signal)
      // The person may have changed their mind while the last of it was written.
      signal.throwIfAborted()
      logger.info(`Update ${release.version} downloaded`)
      this.#set({ phase: 'downloaded', percent: 100, notice: true })
    } catch (failure) {
      if (signal.aborted) return this.#set({ phase: 'available', percent: undefined })
      logger.warn(`Update download failed (${codeOf(failure)})`)
      this.#set({ phase: 'error', error: 'download', percent: undefined })
    }
  }

  #progress(percent: number): void {
    if (this.#state.phase === 'downloading' && percent !== this.#state.percent) this.#set({ percent })
  }

  async #install(): Promise<void> {
    const { client, logger, shutdown, relaunch } = this.#options
    if (this.#state.phase !== 'downloaded') return
    this.#set({ phase: 'installing', error: undefined, notice: false })
    if (!await shutdown().catch(() => false)) {
      logger.warn('Update install postponed: the app could not release its files')
      return this.#set({ phase: 'downloaded', error: 'install', notice: true })
    }
    logger.info(`Installing update ${this.#state.version} and restarting`)
    try {
      client.install()
    } catch {
      logger.error('Update installer did not take over; restarting the current version')
    }
    relaunch()
  }

  #dismiss(): void {
    const { version, phase } = this.#state
    if (version && phase !== 'downloaded') this.#putOff.add(version)
    this.#set({ notice: false })
  }

  /** A member without a value goes. */
  #set(change: { [Key in keyof DesktopUpdateState]?: DesktopUpdateState[Key] | undefined }): void {
    const { phase, notice, version, notes, percent, error } = { ...this.#state, ...change }
    this.#state = {
      phase,
      currentVersion: this.#state.currentVersion,
      installable: this.#state.installable,
      notice,
      ...(this.#state.reason && { reason: this.#state.reason }),
      ...(version && { version }),
      ...(notes && { notes }),
      ...(percent !== undefined && { percent }),
      ...(error && { error }),
    }
    this.#changed.fire(this.#state)
  }
}

function parseNotes(text = ''): ReleaseNotes | undefined {
  if (text.length > MAX_NOTES) return undefined
  try {
    return ReleaseNotesSchema.safeParse(JSON.parse(text)).data
  } catch {
    return undefined
  }
}

function codeOf(error: unknown): string {
  const code = error instanceof Error && 'code' in error ? String(error.code).replaceAll(/\W/g, '').slice(0, 60) : ''
  return code || 'unexpected'
}
