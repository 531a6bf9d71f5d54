/*
 * Keeps each skill in two places, a record in the store and a folder on disk, and keeps the two in
 * step. New content is first put together in a waiting folder, then moved among the Bot's skills,
 * and counts once the store points to it; an update makes a new folder and leaves the old one
 * unaltered. Creating, updating, adopting, copying and removing take turns in one queue, so that
 * what they check still holds when they write. Reading goes from an address to the record and from
 * there to the folder. Enabled skills are told to the Bot as a block of lines with paths, and a
 * read of such a path can be traced back to its skill.
 */
import { randomUUID } from 'node:crypto'
import { mkdir, readFile, rename, rm, utimes, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

import type { AuditDetail } from '#contract/audit/detail.ts'
import { cutText } from '#contract/common/text.ts'
import type { Events } from '#contract/events.ts'
import type { Payload } from '#contract/rpc/tables.ts'
import { SKILL_NAME_MAX, type SkillDocument, type SkillDocumentBase, type SkillDocumentPatch } from '#contract/skills/document.ts'
import { SKILL_FILE, SKILL_IMPORT_MAX_FILES, type SkillFileChange, type SkillPackageFile } from '#contract/skills/package.ts'
import type { Skill } from '#contract/skills/skill.ts'
import { readSkillDocument, renderStoredSkill } from '#contract/skills/skillMarkdown.ts'
import { createSerialQueue } from '#platform/base/serialQueue.ts'
import { unlessMissing } from '#platform/base/systemError.ts'
import type { SkillOwner, StoredSkill } from '#store/skills/skillsRepo.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { type ToldSkill, skills as words } from '../../words/skills.ts'
import { services as factsOf } from '../facts/index.ts'
import { type FolderSource, folderName, makeFolder, supportingFiles } from './makeFolder.ts'
import { decoded, filesBelow, lookedInto, namedFile, readListed, readText } from './packageFiles.ts'
import { refusal } from './refusal.ts'
import { skillsFolder, waitingFolder } from './skillsFolder.ts'

/** A skill, by itself or in the store of the group that keeps it. */
export interface SkillAddress {
  /**
   * Left out for a skill outside any group. It has to match the record, so a group's skill is not
   * found by its id alone.
   */
  readonly groupId?: string | undefined
  readonly skillId: string
}

/** A change that is made once, however often it is asked for. */
interface Writing {
  /**
   * Stored with the skill that the change made, so a repeat gets that skill back and nothing is
   * done twice.
   */
  readonly requestId: string
  readonly files?: readonly SkillFileChange[] | undefined
  readonly uploadOf: (id: string) => FolderSource | undefined
}

/** What all skills of a Bot may take of each conversation. */
const MAX_TOLD = 24_000
/**
 * How many characters of a description remain once the full list is longer than `MAX_TOLD`.
 */
const SHORT = 200
const lengthOf = (lines: readonly string[]): number => lines.reduce((sum, line) => sum + line.length, 0)

/** The ways of working that Bots have been taught. */
export class Skills {
  readonly #brain: Brain
  /** So that no change is lost to another one that began before it. */
  readonly #inOrder = createSerialQueue()

  constructor(brain: Brain) {
    this.#brain = brain
    factsOf(brain).addBlock('skills', (run) => this.#tell(run))
  }

  find({ skillId, groupId }: SkillAddress): StoredSkill {
    const stored = this.#store.get(skillId)
    // An unknown id and a wrong group get the same answer.
    if (!stored || stored.groupId !== groupId) throw refusal('skill_not_found')
    return stored
  }

  async read(address: SkillAddress, withFiles: boolean): Promise<{ skill: Skill; document: SkillDocument; files: SkillPackageFile[] }> {
    const stored = this.find(address)
    const folder = this.#folderOf(stored)
    const [{ document }, found] = await Promise.all([this.#instructions(stored), supportingFiles(folder)])
    const files: SkillPackageFile[] = []
    // Files are looked into one after the other, and only when the caller wants more than their
    // names.
    for (const file of found) files.push(withFiles ? await lookedInto(folder, file) : namedFile(file))
    return { skill: stored.skill, document, files }
  }

  async readFile(address: SkillAddress, path: string): Promise<string | null> {
    const folder = this.#folderOf(this.find(address))
    return readListed({ folder, files: await supportingFiles(folder) }, path)
  }

  create(owner: SkillOwner, document: SkillDocumentBase, { requestId, enabled, files = [], uploadOf }: Writing & { enabled: boolean }): Promise<Skill> {
    return this.#inOrder(async () => {
      // Has to come inside the queue, or two calls with one `requestId` could both find nothing.
      // It also has to come before the check of the name, since a repeat would find its own name
      // taken.
      const known = this.#store.madeBy(requestId)
      if (known) return known.skill
      this.checkOwner(owner)
      if (this.#store.isNameTaken(owner, document.name)) throw refusal('skill_name_exists')
      const { name, description } = document
      return this.#withFolder(async (waiting) => {
        await makeFolder(waiting, renderStoredSkill(document, 1), undefined, files, uploadOf)
        const stored = await this.#place(owner.botId, name, waiting, (folder) =>
          this.#store.create({ ...owner, name, description, source: 'taught', enabled, folder }, requestId))
        this.#changed(stored, 'created')
        return stored.skill
      })
    })
  }

  update(address: SkillAddress, patch: SkillDocumentPatch, { requestId, files = [], uploadOf }: Writing): Promise<Skill> {
    return this.#inOrder(async () => {
      const known = this.#store.madeBy(requestId)
      if (known) return known.skill
      const stored = this.find(address)
      const { skill: { botId }, groupId } = stored
      const { text, document } = await this.#instructions(stored)
      // Fields that the patch doesn't have stay as they were.
      const next = { ...document, ...patch }
      // Leaves the skill itself out, so a change that keeps the name is not refused.
      if (this.#store.isNameTaken({ botId, groupId }, next.name, address.skillId)) throw refusal('skill_name_exists')
      const old = this.#folderOf(stored)
      const base = { folder: old, files: await supportingFiles(old) }
      const { name, description } = next
      return this.#withFolder(async (waiting) => {
        // The old text goes along, so that what the author wrote beyond the known fields can be
        // kept. A document without a version counts as 1 and becomes 2.
        await makeFolder(waiting, renderStoredSkill(next, (document.version ?? 1) + 1, text), base, files, uploadOf)
        // A Bot may be at work by the old one, so that stays for a while.
        await utimes(old, new Date(), new Date())
        // The id stays and only the record's folder changes. Should this fail, the record still
        // points to the old folder, which nothing here has altered.
        const updated = await this.#place(botId, name, waiting, (folder) => this.#store.update(address.skillId, { name, description, folder }, requestId))
        this.#changed(updated, 'updated')
        return updated.skill
      })
    })
  }

  /** Takes over a folder in which a package waits, under a name that is free. When it fails, the folder waits on. */
  adopt({ enabled, ...owner }: SkillOwner & { enabled: boolean }, waiting: string, counts: Pick<AuditDetail, 'fileCount' | 'scriptCount'>): Promise<Skill> {
    return this.#inOrder(async () => {
      this.checkOwner(owner)
      // A missing text becomes an empty one, so it ends in the same refusal as instructions that
      // can't be read.
      const text = (await readText(join(waiting, SKILL_FILE))) ?? ''
      const document = readSkillDocument(text)
      if (!document) throw refusal('skill_import_invalid')
      const name = this.#freeName(owner, document.name)
      // The free name is written into the instructions before the move, so that file and record
      // agree from the start.
      await writeFile(join(waiting, SKILL_FILE), renderStoredSkill({ ...document, name }, 1, text))
      const stored = await this.#place(owner.botId, name, waiting, (folder) =>
        this.#store.create({ ...owner, name, description: document.description, source: 'imported', enabled, folder }))
      this.#changed(stored, 'created', { reasonCode: 'imported', ...counts })
      return stored.skill
    })
  }

  /** Teaches one Bot all that another one has learned. */
  copyAll(fromBotId: string, botId: string): Promise<void> {
    return this.#inOrder(async () => {
      // Disabled skills come along too, as no filter is given, and stay disabled in the copy.
      // Skills copied before a failure remain.
      for (const stored of this.#store.list({ botId: fromBotId }, undefined, { limit: 200 }).toReversed()) {
        const { name, description, source, enabled } = stored.skill
        const base = this.#folderOf(stored)
        const [{ text }, files] = await Promise.all([this.#instructions(stored), supportingFiles(base)])
        await this.#withFolder(async (waiting) => {
          // The text is passed on as it is, without rendering, so the copy keeps its version
          // instead of starting again at 1.
          await makeFolder(waiting, text, { folder: base, files }, [], () => undefined)
          await this.#place(botId, name, waiting, (folder) => this.#store.create({ botId, name, description, source, enabled, folder }))
        })
      }
    })
  }

  /** All that a Bot has learned, with every file, to be taken elsewhere. Fails when that is more than `maxBytes`. */
  async packed(botId: string, maxBytes: number): Promise<{ skill: Skill; files: { path: string; bytes: Buffer }[] }[]> {
    const skills = this.#store.list({ botId }, undefined, { limit: 100 }).map((stored) => ({ skill: stored.skill, folder: this.#folderOf(stored) }))
    // The bytes that may still be used, over all skills together. With 1000 allowed and skills of
    // 600 and 500 bytes, it goes to 400 and then to -100, which fails.
    let left = maxBytes
    const packed = []
    for (const { skill, folder } of skills) {
      const found = await filesBelow(folder, SKILL_IMPORT_MAX_FILES)
      // Goes by the sizes on disk and before this skill's files are read, so a skill that is too
      // large is never loaded into memory.
      left -= found.reduce((sum, { bytes }) => sum + bytes, 0)
      if (left < 0) throw new RangeError('The skills are too large')
      packed.push({ skill, files: await Promise.all(found.map(async ({ path }) => ({ path, bytes: await this.#cleaned(join(folder, path)) }))) })
    }
    return packed
  }

  remove(address: SkillAddress): Promise<void> {
    return this.#inOrder(async () => {
      // Fetched before the record goes, because the folder's path is worked out from it
      // afterwards.
      const stored = this.find(address)
      // The record goes first: if deleting the folder fails, no skill is left that points to
      // missing files.
      this.#store.remove(address.skillId)
      this.#changed(stored, 'removed')
      await rm(this.#folderOf(stored), { recursive: true, force: true })
    })
  }

  setEnabled(address: SkillAddress, enabled: boolean): Skill {
    // Refuses a wrong address before anything is changed; the second `find` then fetches the
    // record with its new state. This does not wait in the queue, and an update leaves `enabled`
    // alone, so neither undoes the other.
    this.find(address)
    this.#store.setEnabled(address.skillId, enabled)
    const stored = this.find(address)
    this.#changed(stored, enabled ? 'enabled' : 'disabled')
    return stored.skill
  }

  checkOwner({ botId, groupId }: SkillOwner): void {
    const bot = this.#brain.store.bots.get(botId)
    // For an unknown group this is undefined, which refuses the owner just as a missing membership
    // does.
    const isMember = groupId === undefined || this.#brain.store.groups.get(groupId)?.members.some((member) => member.botId === botId)
    if (!bot || bot.archivedAt || bot.kind === 'agent' || !isMember) throw refusal('skill_bot_unavailable')
  }

  /** The skill whose instructions a call of a Bot reads, at the path that the Bot was told. */
  readBy(botId: string, { name, input }: { readonly name: string; readonly input: unknown }): Skill | undefined {
    // The input is of unknown shape, so each part is checked before it is used.
    if (name !== 'read_file' || typeof input !== 'object' || !input || !('path' in input) || typeof input.path !== 'string') return undefined
    const folder = dirname(input.path)
    // Only a SKILL.md directly in a skill's folder counts. For `x/docs/SKILL.md` below the skills
    // folder, the parent of `docs` is `x` and not the skills folder, so it is no use of the skill.
    if (basename(input.path) !== SKILL_FILE || dirname(folder) !== skillsFolder(this.#brain.dataDir, botId)) return undefined
    return this.#store.inFolder(botId, basename(folder))?.skill
  }

  /** Its Bot has read it to go by it. */
  noteUse({ id: skillId, botId }: Skill): void {
    this.#store.setUsed(skillId)
    // The group is looked up because a `Skill` doesn't carry it. Unlike `#changed`, this leaves no
    // audit entry.
    this.#brain.emit('skills.changed', { botId, groupId: this.#store.get(skillId)?.groupId, skillId, reason: 'updated' })
  }

  #tell({ request: { bot, cause } }: RunContext): string {
    // The store decides whether the Bot's own skills or those of the group behind this run apply.
    const owner = this.#store.storeInForce({ botId: bot.id, groupId: cause?.groupId ?? undefined })
    const skills = this.#store.list(owner, true, { limit: 200 }).map((stored): ToldSkill => {
      const { name, description } = stored.skill
      return { name, description, path: join(this.#folderOf(stored), SKILL_FILE) }
    })
    if (skills.length === 0) return ''
    const whole = skills.map(words.line)
    if (lengthOf(whole) <= MAX_TOLD) return words.block(whole, 0)
    // Every description is shortened, not just the last ones, so that as many skills as possible
    // are at least named.
    const short = skills.map(({ description, ...skill }) => words.line({ ...skill, description: description.length > SHORT ? `${description.slice(0, SHORT)}…` : description }))
    // Sums only grow, so this keeps an unbroken run from the start. Of 200 lines with 300
    // characters each, 80 make exactly 24,000 and are told; the other 120 are passed on as a
    // number.
    const told = short.filter((_, index) => lengthOf(short.slice(0, index + 1)) <= MAX_TOLD)
    return words.block(told, short.length - told.length)
  }

  async #instructions(stored: StoredSkill): Promise<{ text: string; document: SkillDocument }> {
    const text = await unlessMissing(readText(join(this.#folderOf(stored), SKILL_FILE)))
    const document = readSkillDocument(text ?? '')
    // Missing instructions and unreadable ones are refused alike, so callers get both text and
    // document or neither.
    if (text == null || !document) throw refusal('skill_file_unavailable')
    return { text, document }
  }

  /** Whoever gets it learns no secret of the person's. */
  async #cleaned(path: string): Promise<Buffer> {
    const bytes = await readFile(path)
    const text = decoded(bytes, true)
    // Bytes that are no text are handed on unchanged, since only text can be redacted.
    return text === null ? bytes : Buffer.from(this.#brain.redactor.redact(text))
  }

  /** Makes a folder for a moment; what is still there then goes away. */
  async #withFolder<Result>(work: (folder: string) => Promise<Result>): Promise<Result> {
    // Only a path so far; the work has to make the folder. After `#place` has moved it away,
    // `force` lets the removal find nothing.
    const folder = join(waitingFolder(this.#brain.dataDir), randomUUID())
    try {
      // Without `await` the folder would be removed while the work is still going on.
      return await work(folder)
    } finally {
      await rm(folder, { recursive: true, force: true })
    }
  }

  /** Moves a whole folder to the Bot's others. It counts from the moment that it is stored, so nobody sees half a skill. */
  async #place(botId: string, name: string, waiting: string, store: (folder: string) => StoredSkill): Promise<StoredSkill> {
    const folder = folderName(name)
    const parent = skillsFolder(this.#brain.dataDir, botId)
    await mkdir(parent, { recursive: true, mode: 0o700 })
    // Both places lie below the data folder, so this is a plain rename and no copying. It comes
    // before storing, so a record never points to a folder that isn't there yet.
    await rename(waiting, join(parent, folder))
    try {
      return store(folder)
    } catch (error) {
      // Puts the folder back where the caller had it: `adopt` can be tried again, and
      // `#withFolder` clears it away.
      await rename(join(parent, folder), waiting)
      throw error
    }
  }

  #freeName(owner: SkillOwner, name: string): string {
    let free = name
    // Starts from the given name each time: "Tide table", then "Tide table 2", then "Tide table
    // 3". The 6 characters held back leave room for a space and up to five digits. Call it inside
    // the queue, or the name may be taken before it is stored.
    for (let number = 2; this.#store.isNameTaken(owner, free); number += 1) free = `${cutText(name, SKILL_NAME_MAX - 6).trim()} ${number}`
    return free
  }

  /**
   * Without a `detail` the reason itself goes into the audit as its code; `adopt` gives its own,
   * to tell an import from a taught skill.
   */
  #changed({ skill: { id, botId }, groupId }: StoredSkill, reason: Payload<Events, 'skills.changed'>['reason'], detail: AuditDetail = { reasonCode: reason }): void {
    this.#brain.store.audit.append({ botId, kind: 'skill.changed', detail })
    this.#brain.emit('skills.changed', { botId, groupId, skillId: id, reason })
  }

  /**
   * Goes by the skill's `botId`, so a group's skill also lies with the Bot it belongs to.
   */
  readonly #folderOf = ({ skill: { botId }, folder }: StoredSkill): string => join(skillsFolder(this.#brain.dataDir, botId), folder)

  get #store() {
    return this.#brain.store.skills
  }
}
