/*
 * Lets a person pick a package or files, copies them into a waiting folder, and keeps them there
 * under an id until they are used, dropped or expired. Previews go from the picker through `#hold`
 * into `#previews`, and `import` takes them out again for Skills to adopt. Uploads for the editor
 * are held the same way, but are read in place through `uploadOf`. A batch id ties together
 * previews that can be cancelled as one, both while they are being made and once they are held.
 */
import { randomUUID } from 'node:crypto'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { type EditableFile, SKILL_IMPORT_PREVIEW_TEXT_MAX_BYTES, type SkillImportDetails } from '#contract/skills/package.ts'
import type { Skill } from '#contract/skills/skill.ts'
import type { SkillOwner } from '#store/skills/skillsRepo.ts'

import type { Brain } from '../../brain.ts'
import { Copies } from './copies.ts'
import type { FolderSource } from './makeFolder.ts'
import { filesBelow, lookedInto, readListed } from './packageFiles.ts'
import { previewOf } from './previewOf.ts'
import { refusal } from './refusal.ts'
import type { Skills } from './skills.ts'
import { waitingFolder } from './skillsFolder.ts'
import { takeFiles, takePackage } from './takePackage.ts'
import { unpack } from './unpack.ts'

const HOUR = 3_600_000

interface Preview extends SkillOwner, Omit<SkillImportDetails, 'previewId' | 'expiresAt' | 'botId'> {
  readonly batchId: string | undefined
}

/** What people pick for Bots: copied as it is, looked at, and taken over only when they say so. */
export class SkillImports {
  readonly #brain: Brain
  readonly #skills: Skills
  readonly #previews: Copies<Preview>
  /** For the editor, as long as somebody may be at it. */
  readonly #uploads: Copies<{ readonly files: readonly EditableFile[] }>
  /**
   * Holds a batch only while its preview is being made; afterwards `batchId` in the facts is what
   * finds it.
   */
  readonly #batches = new Map<string, { readonly stop: () => void; readonly ended: Promise<unknown> }>()

  constructor(brain: Brain, skills: Skills) {
    this.#brain = brain
    this.#skills = skills
    const folder = waitingFolder(brain.dataDir)
    // Both share the folder, as each copy gets a random name in it. An expired copy can't be got
    // any more at once, but its folder stays until the next one of its kind is made.
    this.#previews = new Copies(folder, HOUR)
    this.#uploads = new Copies(folder, 24 * HOUR)
    brain.onStop(() => rm(folder, { recursive: true, force: true }))
  }

  /** Nothing when the person closes the dialog. */
  async preview(owner: SkillOwner, from: 'file' | 'folder', batchId: string | undefined, signal: AbortSignal): Promise<SkillImportDetails | null> {
    const stopping = new AbortController()
    // Ends with the caller, with `cancelBatch` or with the brain, whichever comes first. There is
    // no await before the batch is registered, so a cancel that comes later finds it.
    const ended = this.#pickPreview(owner, from, batchId, AbortSignal.any([signal, stopping.signal, this.#brain.stopping]))
    if (batchId !== undefined) this.#batches.set(batchId, { stop: () => stopping.abort(), ended })
    try {
      return await ended
    } finally {
      if (batchId !== undefined) this.#batches.delete(batchId)
    }
  }

  /** Holds the skills that came in an archive with other things, as far as the folders hold any, each to be looked at by itself. */
  async previewsIn(archive: Uint8Array, folders: readonly string[], signal: AbortSignal): Promise<(SkillImportDetails | undefined)[]> {
    const place = join(waitingFolder(this.#brain.dataDir), randomUUID())
    try {
      await mkdir(place, { recursive: true, mode: 0o700 })
      const zip = join(place, 'archive.zip')
      await writeFile(zip, archive, { mode: 0o600 })
      await unpack(zip, join(place, 'files'), signal)
      const found: (SkillImportDetails | undefined)[] = []
      // A folder that can't be held gives undefined in its place, so that the results line up with
      // `folders`. Each preview gets a folder of its own outside `place`, which is removed at the
      // end. The owner given here is replaced by `made` in `import`.
      for (const folder of folders) found.push(await this.#hold({ botId: '' }, join(place, 'files', folder), undefined, signal).catch(() => undefined))
      return found
    } finally {
      await rm(place, { recursive: true, force: true })
    }
  }

  async previewFile(previewId: string, path: string): Promise<{ path: string; text: string | null; tooLarge?: true }> {
    const { folder, facts: { files } } = this.#previews.get(previewId) ?? expired()
    // The 0 for a path that isn't listed never counts, because `readListed` refuses such a path.
    const bytes = files.find((file) => file.path === path)?.bytes ?? 0
    const text = await readListed({ folder, files }, path)
    return text !== null && bytes > SKILL_IMPORT_PREVIEW_TEXT_MAX_BYTES ? { path, text: null, tooLarge: true } : { path, text }
  }

  cancel(previewId: string): Promise<void> {
    return this.#previews.drop(({ id }) => id === previewId)
  }

  async cancelBatch(batchId: string): Promise<void> {
    const running = this.#batches.get(batchId)
    running?.stop()
    // The preview may still succeed after the stop, so dropping has to wait for its end; otherwise
    // it could be held after the drop and stay. How it ended doesn't matter here.
    await running?.ended.catch(() => {})
    await this.#previews.drop(({ facts }) => facts.batchId === batchId)
  }

  /** For the Bot that it was picked for, or the one that was made since. */
  async import(previewId: string, made?: { botId: string; enabled: boolean }): Promise<Skill> {
    // Taking it out first means that a second import of the same preview is refused while this one
    // runs.
    const preview = this.#previews.take(previewId) ?? expired()
    const { botId, groupId, summary } = preview.facts
    try {
      // `made` comes last, so its Bot and its `enabled` win over those before it, while the group
      // stays that of the preview.
      return await this.#skills.adopt({ botId, groupId, enabled: true, ...made }, preview.folder, { fileCount: summary?.fileCount, scriptCount: summary?.scriptCount })
    } catch (error) {
      // It keeps its old expiry, so another try has only what is left of the hour.
      this.#previews.giveBack(preview)
      throw error
    }
  }

  /** Holds what the person picked or dropped for the editor. */
  async upload({ from, dropId }: { from: 'file' | 'folder' | 'drop'; dropId?: string | undefined }, signal: AbortSignal): Promise<{ uploadId: string; files: EditableFile[] } | null> {
    // With a `dropId`, `from` isn't looked at and no picker opens.
    const paths = dropId === undefined ? await this.#pick(from === 'folder' ? 'folder' : 'any', signal) : ((await this.#brain.host.skills.takeDrop(dropId, signal)) ?? expiredDrop())
    if (paths.length === 0) return null
    const { id, facts } = await this.#uploads.make(async (folder) => {
      await takeFiles(paths, folder, signal)
      const files: EditableFile[] = []
      for (const file of await filesBelow(folder, Infinity)) files.push(await lookedInto(folder, file))
      // Throwing inside the callback makes Copies remove the folder again.
      if (files.length === 0) throw refusal('skill_files_invalid')
      return { files }
    })
    return { uploadId: id, files: [...facts.files] }
  }

  /** For whoever places uploaded files. */
  readonly uploadOf = (id: string): FolderSource | undefined => {
    const upload = this.#uploads.get(id)
    return upload && { folder: upload.folder, files: upload.facts.files.map((file) => ({ ...file, isSpecial: false })) }
  }

  async readUpload(id: string, path: string): Promise<string | null> {
    return readListed(this.uploadOf(id) ?? expired(), path)
  }

  async #pickPreview(owner: SkillOwner, from: 'file' | 'folder', batchId: string | undefined, signal: AbortSignal): Promise<SkillImportDetails | null> {
    // Comes before the picker, so that nobody chooses something for an owner that is refused.
    this.#skills.checkOwner(owner)
    const [picked] = await this.#pick(from, signal)
    return picked === undefined ? null : this.#hold(owner, picked, batchId, signal)
  }

  async #hold(owner: SkillOwner, picked: string, batchId: string | undefined, signal: AbortSignal): Promise<SkillImportDetails> {
    const { id, expiresAt, facts } = await this.#previews.make(async (folder): Promise<Preview> => {
      const { source, skipped } = await takePackage(picked, folder, signal)
      return { ...owner, ...(await previewOf(folder)), source, skipped, sourceName: basename(picked).slice(0, 255), batchId }
    })
    // These two serve the import and the batch, and aren't part of what the caller gets.
    const { groupId: _groupId, batchId: _batchId, ...details } = facts
    return { ...details, previewId: id, expiresAt }
  }

  async #pick(kind: 'file' | 'folder' | 'any', signal: AbortSignal): Promise<string[]> {
    const { host } = this.#brain
    try {
      const path = await (kind === 'folder' ? host.pickFolder(signal) : kind === 'file' ? host.skills.pickFile(signal) : host.pickFile(signal))
      return path === null ? [] : [path]
    } catch (error) {
      // After an abort the picker's own error no longer matters: the caller gets the reason of the
      // abort, not a refusal. Errors other than an RpcError pass unchanged.
      signal.throwIfAborted()
      if (!(error instanceof RpcError)) throw error
      throw refusal(error.code === RpcErrorCodes.busy ? 'skill_picker_busy' : 'skill_picker_unavailable')
    }
  }
}

/**
 * Returning `never` lets it stand after `??`, so that what is left has no undefined in its type.
 */
function expired(): never {
  throw refusal('skill_preview_expired')
}

function expiredDrop(): never {
  throw refusal('skill_files_invalid')
}
