/*
 * Writes Bots or a whole group into a team file and makes new ones from such a file. Coming in
 * takes two calls: pick reads the file, prepares its skills and keeps one pending preview, and
 * import has to name that preview's id before it expires. Free text is redacted on the way out; on
 * the way in, permissions are held against the person's settings, once for the preview and again
 * when the Bots are made. Bots and groups are stored in one transaction, while skills follow one
 * by one and may fail singly.
 */
import { randomUUID } from 'node:crypto'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'
import { CategorySchema, isVeskManagerCategory } from '#contract/permissions/category.ts'
import type { PermissionOverrides } from '#contract/permissions/settings.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { skillPackagePathSafe } from '#contract/skills/package.ts'
import type { TeamPreview } from '#contract/teams/methods.ts'
import { type TeamBot, TeamSkillSchema, type TeamTemplate } from '#contract/teams/team.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import { announceGroup } from '../../services/groups/announceGroup.ts'
import { services as skillsOf } from '../../services/skills/index.ts'
import { announceBot, makeBot } from '../bots/makeBot.ts'
import { isArchive, readTeamFile, skillPlace, writeTeamFile } from './teamFile.ts'

const KEPT_MS = 30 * 60_000
/** A file that is written as text on its way has to stay below twenty. */
const MAX_SKILL_BYTES = 12 * 1024 * 1024
type TeamBotPreview = TeamPreview['bots'][number]
/**
 * Orders the levels from strict to lax, so that #permissionsOf can compare them as numbers.
 */
const ranks = { never: 0, ask: 1, always: 2 } as const

/** Bots and groups that travel in files. */
export class Teams {
  readonly #brain: Brain
  /** What the person looks at; a newer file takes its place. */
  #pending: { readonly preview: TeamPreview; readonly team: TeamTemplate } | undefined

  constructor(brain: Brain) {
    this.#brain = brain
  }

  /**
   * Gathers the Bots, packs their skills, writes the file and lets the host save it. The result is
   * false when the host reports that nothing was saved.
   */
  async export(target: { botIds: readonly string[] } | { groupId: string }, signal: AbortSignal): Promise<boolean> {
    const { store, host } = this.#brain
    const group = 'groupId' in target ? store.groups.get(target.groupId) ?? unknown('unknown_group') : undefined
    const ids = 'botIds' in target ? target.botIds : (group?.members ?? []).map(({ botId }) => botId)
    // One id that is missing, an agent or outside the chat category fails the whole export, also
    // when it came from a group's members.
    const bots = ids.map((id) => {
      const bot = store.bots.get(id)
      return bot && bot.kind !== 'agent' && bot.category === 'chat' ? bot : unknown('unknown_bot')
    })
    let file: Buffer
    try {
      const files: { name: string; bytes: Buffer }[] = []
      const described: TeamBot[] = []
      for (const bot of bots) {
        // The limit holds for all Bots together: if the first ones used 5 MiB, the next may pack 7
        // MiB.
        const room = MAX_SKILL_BYTES - files.reduce((sum, { bytes }) => sum + bytes.length, 0)
        // Folder numbers start again at skill-1 for every Bot; the Bot's id in the path keeps them
        // apart.
        const packed = (await skillsOf(this.#brain).skills.packed(bot.id, room)).map((each, index) => ({ ...each, folder: `skill-${index + 1}` }))
        for (const { folder, files: own } of packed) files.push(...own.map(({ path, bytes }) => ({ name: `${skillPlace(bot.id, folder)}/${path}`, bytes })))
        described.push({ ...this.#describe(bot), skills: packed.map(({ folder, skill: { enabled } }) => ({ folder, enabled })) })
      }
      file = writeTeamFile({ format: 'veskbot-team', version: 3, bots: described, groups: group ? [this.#describeGroup(group)] : [] }, files)
    } catch (error) {
      // writeTeamFile throws a RangeError for a team text over its limit. The caller gets that as
      // a plain refusal, and other errors pass unchanged.
      throw error instanceof RangeError ? new RpcError(RpcErrorCodes.invalidParams, 'team_too_large') : error
    }
    // Base64 makes the archive a third longer, so 12 MiB of skill files become about 16 MiB of
    // text. The name offered is the group's, or else the first Bot's.
    const { saved } = await host.teams.save({ archive: file.toString('base64'), defaultName: group?.name ?? bots[0]?.name ?? 'Vesk Bot' }, signal)
    // One entry under the first Bot stands for the whole export; an empty group leaves none.
    if (saved && bots[0]) store.audit.append({ botId: bots[0].id, kind: 'team.exported' })
    return saved
  }

  /**
   * Reads the chosen file and makes its preview before the former one is dropped. A closed dialog,
   * which gives null, or an unreadable file therefore leaves the former preview ready for import.
   */
  async pick(signal: AbortSignal): Promise<TeamPreview | null> {
    const { teams } = this.#brain.host
    const path = await teams.pickFile(signal)
    if (path === null) return null
    const bytes = Buffer.from(await teams.read(path, signal), 'base64')
    let team: TeamTemplate
    try {
      team = readTeamFile(bytes)
    } catch {
      // Whatever made the reading fail, be it the zip, the encoding, the JSON or the schema, the
      // caller sees the same reason.
      throw new RpcError(RpcErrorCodes.invalidParams, 'team_unsafe')
    }
    // Only an archive can hold skill files. For plain text the map stays empty, and skills that
    // the team names count as left out.
    const preview = this.#previewOf(team, isArchive(bytes) ? await this.#skillsIn(team, bytes, signal) : new Map())
    await this.#letGo()
    this.#pending = { preview, team }
    return preview
  }

  async cancel(previewId: string | undefined): Promise<void> {
    // Without an id there is no preview yet, so the call goes to the host. An id that is no longer
    // the pending one does nothing, which keeps a late cancel from dropping a newer preview.
    if (previewId === undefined) await this.#brain.host.teams.cancel()
    else if (this.#pending?.preview.previewId === previewId) await this.#letGo()
  }

  /**
   * Stores Bots and groups together, then adds the skills, and announces the result last. The ids
   * returned are new ones; the file's refs serve only to link groups to their Bots.
   */
  async import(previewId: string): Promise<{ botIds: string[]; groupIds: string[] }> {
    const pending = this.#pending
    // This also catches the case that nothing is pending. No timer clears an old preview; its age
    // is looked at only here.
    if (pending?.preview.previewId !== previewId || Date.parse(pending.preview.expiresAt) < Date.now()) {
      throw new RpcError(RpcErrorCodes.invalidParams, 'team_preview_expired')
    }
    const { store } = this.#brain
    const { team } = pending
    const made = store.database.transaction(() => {
      const bots = new Map(team.bots.map((bot) => [bot.ref, this.#make(bot)]))
      // A group that names a ref without a Bot throws inside the transaction, so the Bots made
      // before it aren't kept either.
      const idOf = (ref: string): string => bots.get(ref)?.id ?? unknown('team_unsafe')
      const groups = team.groups.map(({ name, members, coordinator, announcement, autoRoundLimit }) =>
        store.groups.create({ name, botIds: members.map(idOf), coordinatorBotId: idOf(coordinator), announcement, autoRoundLimit }))
      return { bots: [...bots.values()], groups }
    })
    // Cleared after the transaction, so that a failed one can be tried again, and before the first
    // await, so that a second call with the same id is refused while skills are still being added.
    this.#pending = undefined
    // Bots and previews are matched by position. Both follow the order of the file's Bots, which
    // holds only while no ref occurs twice, since the map would merge such Bots.
    for (const [index, { id: botId }] of made.bots.entries()) {
      for (const skill of pending.preview.bots[index]?.skills ?? []) {
        // The Bot is there all the same.
        await skillsOf(this.#brain).imports.import(skill.previewId, { botId, enabled: skill.enabled }).catch((error: unknown) => logFault(this.#brain, { module: 'skills', event: 'import_failed' }, error))
      }
    }
    for (const bot of made.bots) {
      announceBot(this.#brain, bot)
      store.audit.append({ botId: bot.id, kind: 'team.created', detail: { reasonCode: 'import' } })
    }
    for (const { id } of made.groups) announceGroup(this.#brain, id, 'created')
    return { botIds: made.bots.map(({ id }) => id), groupIds: made.groups.map(({ id }) => id) }
  }

  /** Whoever gets the file learns no secret from what was written into a Bot. */
  #describe(bot: Bot): TeamBot {
    const clean = (text = ''): string => this.#brain.redactor.redact(text)
    // Keeps only the categories for which the Bot has a level of its own; the rest don't appear in
    // the file.
    const levels = CategorySchema.options.flatMap((category) => (bot.permissionOverrides?.[category] ? [[category, bot.permissionOverrides[category]]] : []))
    return {
      ref: bot.id,
      name: bot.name,
      description: clean(bot.description),
      systemPrompt: clean(bot.systemPrompt),
      norms: clean(bot.norms),
      avatarShape: bot.avatarShape,
      avatarColor: bot.avatarColor,
      avatarEyes: bot.avatarEyes,
      avatarImage: bot.avatarImage,
      model: bot.modelProvider && bot.modelId ? { provider: bot.modelProvider, id: bot.modelId } : null,
      thinkingLevel: bot.thinkingLevel,
      permissionOverrides: Object.fromEntries(levels),
      ...(bot.role && { role: bot.role }),
      ...(bot.quickPrompts && { quickPrompts: bot.quickPrompts.map(clean) }),
      autoCheck: this.#brain.store.botAutoCheck.get(bot.id)?.enabled ?? false,
    }
  }

  #describeGroup({ name, members, coordinatorBotId, announcement, autoRoundLimit }: Group): TeamTemplate['groups'][number] {
    return { name, members: members.map(({ botId }) => botId), coordinator: coordinatorBotId, announcement: this.#brain.redactor.redact(announcement), autoRoundLimit }
  }

  /**
   * Drops the pending preview together with the skill previews made for it. The field is emptied
   * before the waiting, so an import that comes meanwhile finds nothing to use.
   */
  async #letGo(): Promise<void> {
    const skills = this.#pending?.preview.bots.flatMap((bot) => bot.skills) ?? []
    this.#pending = undefined
    await Promise.all(skills.map(({ previewId }) => skillsOf(this.#brain).imports.cancel(previewId)))
  }

  /** By the Bot's name in the file. */
  async #skillsIn({ bots }: TeamTemplate, archive: Buffer, signal: AbortSignal): Promise<Map<string, TeamBotPreview['skills']>> {
    const places = bots.flatMap(({ ref, skills = [] }) => skills.flatMap((skill) => {
      // A skill entry that doesn't fit the schema is skipped instead of failing the team. The ref
      // is checked as well, because it becomes part of a path in the archive.
      const { data } = TeamSkillSchema.safeParse(skill)
      return data && skillPackagePathSafe(ref) ? [{ ref, enabled: data.enabled, place: skillPlace(ref, data.folder) }] : []
    }))
    if (places.length === 0) return new Map()
    const found = await skillsOf(this.#brain).imports.previewsIn(archive, places.map(({ place }) => place), signal)
    // The previews come back in the order of the places, with a gap where none could be made. The
    // index ties each to its Bot before the gaps are dropped.
    const skills = places.flatMap(({ ref, enabled }, index) => (found[index] ? [{ ref, enabled, details: found[index] }] : []))
    return new Map(Array.from(Map.groupBy(skills, ({ ref }) => ref), ([ref, all]) =>
      [ref, all.map(({ enabled, details: { previewId, document, files } }) => ({ previewId, document, files, enabled }))]))
  }

  #previewOf({ bots, groups }: TeamTemplate, skillsOfBots: ReadonlyMap<string, TeamBotPreview['skills']>): TeamPreview {
    // A member that matches no Bot in the file is shown by its bare ref.
    const nameOf = (ref: string): string => bots.find((bot) => bot.ref === ref)?.name ?? ref
    return {
      previewId: randomUUID(),
      expiresAt: new Date(Date.now() + KEPT_MS).toISOString(),
      bots: bots.map((bot) => {
        const { name, description, systemPrompt, norms = '', avatarShape, avatarColor, avatarEyes, skills = [] } = bot
        const taught = skillsOfBots.get(bot.ref) ?? []
        // With three skills named and two of them readable, leftOut is 1.
        return { name, description, systemPrompt, norms, avatarShape, avatarColor, avatarEyes, permissions: this.#permissionsOf(bot), skills: taught, leftOut: skills.length - taught.length }
      }),
      groups: groups.map(({ name, members, announcement }) => ({ name, members: members.map(nameOf), announcement })),
    }
  }

  /** A file can only make a Bot more careful than the person's settings. */
  #permissionsOf({ permissionOverrides }: TeamBot): PermissionOverrides {
    // Reads the general levels at each call, so an import follows the settings of that moment,
    // even if they changed after the preview.
    const general = this.#brain.store.permissions.settings().levels
    return Object.fromEntries(CategorySchema.options.flatMap((category) => {
      const level = permissionOverrides[category]
      // Only a strictly lower rank is kept. Where the general level is 'ask' (1), 'never' (0)
      // stays, while 'ask' and 'always' fall away and the general level applies. Categories that
      // isVeskManagerCategory names are dropped at any level.
      return level && !isVeskManagerCategory(category) && ranks[level] < ranks[general[category]] ? [[category, level]] : []
    }))
  }

  #make(bot: TeamBot): Bot {
    const { name, description, systemPrompt, norms, avatarShape, avatarColor, avatarEyes, avatarImage, thinkingLevel, quickPrompts, autoCheck, model } = bot
    // Another computer's models have the same names only where the same service is set up here.
    const isHere = model !== null && this.#brain.store.modelProviders.get(model.provider) !== undefined
    const made = makeBot(this.#brain, {
      name, description, systemPrompt, norms, avatarShape, avatarColor, avatarEyes, avatarImage, thinkingLevel, quickPrompts,
      permissionOverrides: this.#permissionsOf(bot),
      ...(isHere && { model }),
    }, { exactName: false })
    // Written only when the file asks for it; otherwise the store isn't touched.
    if (autoCheck) this.#brain.store.botAutoCheck.setDefault(made.id, true)
    return made
  }
}

/**
 * Its return type never lets it stand after ?? as an expression, so the value before it counts as
 * present from there on.
 */
function unknown(reason: string): never {
  throw new RpcError(RpcErrorCodes.invalidParams, reason)
}
