/*
 * Keeps a short-lived selection for each package that a person picks or the brain finds, and reads
 * or installs it by its id. pick and adopt make room, check the path and add a selection, with a
 * copy of its own for archives and downloads. read takes a snapshot and notes its digest and
 * installation; materialize needs both, takes the snapshot anew and swaps the files in only if the
 * digest is still the same. Both run through #work, which allows one task per selection and pushes
 * its expiry back.
 */
import { randomUUID } from 'node:crypto'
import { cp, lstat, mkdir, open, realpath, rename, rm } from 'node:fs/promises'
import { basename, dirname, extname, isAbsolute, join } from 'node:path'

import type { HostMethods } from '#contract/host/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Params, Result } from '#contract/rpc/tables.ts'
import { isInside } from '#platform/base/isInside.ts'

import { defineHostService, type Host } from '../host.ts'
import { pick } from '../pickers/pick.ts'
import { extractPluginZip } from './extractPluginZip.ts'
import { importFailure } from './faults.ts'
import { progressDeadline } from './progressDeadline.ts'
import { chunksOf, exists, importFileChanges, refuseLinks } from './safeFiles.ts'
import { type Places, type Snapshot, type Source, takeSnapshot } from './snapshot.ts'

/** How long a selection lives that nobody uses. */
const IDLE_MS = 5 * 60_000
/**
 * pick and adopt fail while this many selections are kept, after those that have expired are gone.
 */
const MOST = 16

interface Selection extends Source {
  /**
   * In milliseconds, as Date.now() gives them; moved on by touch and at the end of each task.
   */
  expires: number
  /** A copy that goes with the selection. */
  readonly own?: string
  /** Of the installation that it was first read for. */
  installationId?: string
  /**
   * Of the latest read; materialize takes only this one.
   */
  digest?: string
  isBusy: boolean
  /**
   * Fired by release, to end a task that is still running.
   */
  readonly abort: AbortController
  /**
   * The latest task, settled or not, so that release can wait for it before it deletes the copy.
   */
  work: Promise<unknown>
}

type Read = Result<HostMethods, 'host.connectors.read'>
type Materialize = Params<HostMethods, 'host.connectors.materialize'>

interface Surroundings extends Pick<Host, 'dataDir' | 'closing' | 'onStop'> {
  readonly pick: (kind: 'plugin-file' | 'plugin-folder') => Promise<string | null>
}

/**
 * Reads packages that people pick or that were found on this computer, and installs them: the brain sees what is in them
 * and never touches the person's files itself.
 */
export class ImportHost {
  readonly #host: Surroundings
  readonly #selections = new Map<string, Selection>()
  /** Copies of an earlier run belong to nobody. */
  readonly #ready: Promise<unknown>

  constructor(host: Surroundings) {
    this.#host = host
    // #makeRoom waits for this, or the clean-up could delete a copy made in this run. A failure is
    // swallowed, so it doesn't block imports.
    this.#ready = rm(this.#folder('plugin-imports'), { recursive: true, force: true }).catch(() => {})
    host.onStop(async () => {
      await Promise.all([...this.#selections.keys()].map((id) => this.release(id)))
    })
  }

  async pick(kind: 'file' | 'directory'): Promise<{ selectionId: string | null; canceled: boolean }> {
    await this.#makeRoom()
    const path = await this.#host.pick(kind === 'file' ? 'plugin-file' : 'plugin-folder')
    if (path === null) return { selectionId: null, canceled: true }
    await refuseLinks(path)
    const fallbackName = basename(path, kind === 'file' ? extname(path) : '')
    // Any file that isn't a zip is taken as json and read where it lies, without a copy.
    if (kind === 'directory' || extname(path).toLowerCase() !== '.zip') {
      return { selectionId: this.#add(randomUUID(), { path, fallbackName, kind: kind === 'file' ? 'json' : 'plugin', isOwn: false }), canceled: false }
    }
    // The id is made before the selection, since the folder of the copy is named after it.
    const id = randomUUID()
    const own = await this.#ownFolder(id)
    using deadline = progressDeadline(this.#host.closing)
    const root = await extractPluginZip(path, own, deadline.signal, () => deadline.touch())
    return { selectionId: this.#add(id, { path: root, fallbackName, kind: 'plugin', isOwn: true }, own), canceled: false }
  }

  /** Takes a folder that the brain has found; a downloaded one is copied, since it goes soon. */
  async adopt(path: string, isTemporary: boolean): Promise<{ selectionId: string }> {
    await this.#makeRoom()
    if (!isAbsolute(path)) throw importFailure()
    await refuseLinks(path)
    if (!(await lstat(path)).isDirectory()) throw importFailure()
    const id = randomUUID()
    const fallbackName = basename(path)
    if (!isTemporary) return { selectionId: this.#add(id, { path, fallbackName, kind: 'plugin', isOwn: false }) }
    const downloads = await realpath(this.#folder('skill-downloads')).catch(() => undefined)
    // Only what lies below skill-downloads may be called temporary, not that folder itself.
    if (downloads === undefined || path === downloads || !isInside(downloads, path)) throw importFailure()
    const own = await this.#ownFolder(id)
    using deadline = progressDeadline(this.#host.closing)
    try {
      // cp asks this for every item, which serves to stop the copy on an abort and to report
      // progress; nothing is filtered out.
      const onItem = (): boolean => {
        deadline.signal.throwIfAborted()
        deadline.touch()
        return true
      }
      await cp(path, own, { recursive: true, errorOnExist: true, force: false, verbatimSymlinks: true, filter: onItem })
    } catch (error) {
      // No selection exists yet that would take the partial copy with it.
      await rm(own, { recursive: true, force: true })
      throw error
    }
    return { selectionId: this.#add(id, { path: own, fallbackName, kind: 'plugin', isOwn: true }, own) }
  }

  read(selectionId: string, installationId: string): Promise<Read> {
    return this.#work(selectionId, async (selection, signal, touch) => {
      if (selection.installationId !== undefined && selection.installationId !== installationId) throw importFailure()
      const { text, digest, files, configNames } = await takeSnapshot(selection, this.#places(installationId), signal, touch)
      selection.installationId = installationId
      selection.digest = digest
      const isPlugin = selection.kind === 'plugin'
      // The path is told only for a source read in place. The changes leave out the config files,
      // as #write doesn't install them either.
      return {
        text, sourceDigest: digest, sourceKind: selection.kind, ...(!selection.isOwn && { sourcePath: selection.path }),
        ...(isPlugin && { fileChanges: await importFileChanges(this.#places(installationId).root, [...files.keys()].filter((name) => !configNames.has(name)), signal) }),
      }
    })
  }

  /** Copies a package to where its installation keeps it, as it was read and not as it may be by now. */
  materialize({ selectionId, installationId, expectedDigest, replace }: Materialize): Promise<void> {
    return this.#work(selectionId, async (selection, signal, touch) => {
      if (selection.kind !== 'plugin' || selection.installationId !== installationId || selection.digest !== expectedDigest) throw importFailure()
      const places = this.#places(installationId)
      // The files may have changed since the read, so they are taken again and compared; what is
      // written comes from this snapshot.
      const snapshot = await takeSnapshot(selection, places, signal, touch)
      if (snapshot.digest !== expectedDigest) throw importFailure()
      // Beside the final place, so that the rename stays within one folder and never has to copy.
      const staged = join(dirname(places.root), `.stage-${randomUUID()}`)
      const backup = `${places.root}.backup-${randomUUID()}`
      const isReplaced = await exists(places.root)
      if (isReplaced && !replace) throw importFailure()
      try {
        await this.#write(snapshot, staged, signal, touch)
        await mkdir(places.data, { recursive: true, mode: 0o700 })
        // The last chance to cancel: the renames below don't look at the signal, so an abort can't
        // stop them halfway.
        signal.throwIfAborted()
        if (isReplaced) await rename(places.root, backup)
        // If the new folder can't take its place, the old one returns from the backup, and the
        // outer catch removes the staged files.
        await rename(staged, places.root).catch(async (error: unknown) => {
          if (isReplaced) await rename(backup, places.root)
          throw error
        })
        await rm(backup, { recursive: true, force: true })
      } catch (error) {
        await rm(staged, { recursive: true, force: true })
        throw error
      }
    })
  }

  async release(selectionId: string): Promise<void> {
    const selection = this.#selections.get(selectionId)
    // Goes from the map first, so no new task can find it; then the running one is aborted and
    // awaited, and only then is its copy deleted. An unknown id does nothing.
    this.#selections.delete(selectionId)
    selection?.abort.abort(new RpcError(RpcErrorCodes.closed, 'connector_import_cancelled'))
    await selection?.work.catch(() => {})
    if (selection?.own) await rm(selection.own, { recursive: true, force: true })
  }

  /** The data folder's own folders are no links that somebody has put there. */
  async #write({ files, configNames }: Snapshot, staged: string, signal: AbortSignal, touch: () => void): Promise<void> {
    await this.#own('plugins')
    await this.#own('plugin-data')
    await mkdir(staged, { mode: 0o700 })
    for (const [name, content] of files) {
      if (configNames.has(name)) continue
      const path = join(staged, name)
      // A name such as ../x would lead out of the staged folder.
      if (!isInside(staged, path)) throw importFailure()
      await mkdir(dirname(path), { recursive: true, mode: 0o700 })
      // wx fails on a file that is already there. The mode lets the owner run each file, programs
      // among them.
      const file = await open(path, 'wx', 0o700)
      try {
        for await (const chunk of chunksOf(content, signal)) {
          await file.writeFile(chunk)
          touch()
        }
      } finally {
        await file.close()
      }
    }
  }

  async #work<Done>(selectionId: string, work: (selection: Selection, signal: AbortSignal, touch: () => void) => Promise<Done>): Promise<Done> {
    this.#host.closing.throwIfAborted()
    const selection = this.#selections.get(selectionId)
    // An expired selection is refused even if #makeRoom hasn't removed it yet, with the same error
    // as an unknown id.
    if (!selection || selection.expires < Date.now()) throw importFailure()
    if (selection.isBusy) throw new RpcError(RpcErrorCodes.busy, 'connector_import_busy')
    selection.isBusy = true
    // Ends on the host's closing, on release, or when touch stays away too long.
    using deadline = progressDeadline(AbortSignal.any([this.#host.closing, selection.abort.signal]))
    const touch = (): void => {
      deadline.touch()
      selection.expires = Date.now() + IDLE_MS
    }
    const done = work(selection, deadline.signal, touch)
    selection.work = done
    try {
      return await done
    } finally {
      selection.isBusy = false
      // The idle time starts anew here, after a failure as well.
      selection.expires = Date.now() + IDLE_MS
    }
  }

  async #makeRoom(): Promise<void> {
    await this.#ready
    this.#host.closing.throwIfAborted()
    // A busy selection stays even past its expiry, as its task still reads the files.
    const old = [...this.#selections].filter(([, { expires, isBusy }]) => !isBusy && expires < Date.now())
    await Promise.all(old.map(([id]) => this.release(id)))
    if (this.#selections.size >= MOST) throw importFailure()
  }

  #add(id: string, source: Source, own?: string): string {
    // `work` begins as a settled promise, so release can wait for it before any task has run.
    this.#selections.set(id, { ...source, ...(own !== undefined && { own }), expires: Date.now() + IDLE_MS, isBusy: false, abort: new AbortController(), work: Promise.resolve() })
    return id
  }

  /**
   * Gives only the path of the copy; extractPluginZip and cp create the folder themselves.
   */
  async #ownFolder(id: string): Promise<string> {
    return join(await this.#own('plugin-imports'), id)
  }

  async #own(name: string): Promise<string> {
    const folder = this.#folder(name)
    await mkdir(folder, { recursive: true, mode: 0o700 })
    // mkdir with recursive accepts a link to a folder without an error, so the check has to follow
    // it.
    if ((await lstat(folder)).isSymbolicLink()) throw importFailure()
    return folder
  }

  /**
   * Only puts the paths together: for the id x, plugins/x holds the program and plugin-data/x its
   * data, which a replacement leaves alone.
   */
  #places(installationId: string): Places {
    return { root: join(this.#folder('plugins'), installationId), data: join(this.#folder('plugin-data'), installationId) }
  }

  #folder(name: string): string {
    return join(this.#host.dataDir, name)
  }
}

export const importHost = defineHostService((host) => new ImportHost({ dataDir: host.dataDir, closing: host.closing, onStop: (finish) => host.onStop(finish), pick: (kind) => pick(host, { kind }) }))
