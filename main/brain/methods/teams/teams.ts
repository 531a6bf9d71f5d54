import { randomUUID } from 'node:crypto'

import type { Bot } from '#contract/bots/bot.ts'
import type { Group } from '#contract/groups/group.ts'
import { CategorySchema, isVeskManagerCategory } from '#contract/permissions/category.ts'
import type { PermissionOverrides } from '#contract/permissions/settings.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { TeamPreview } from '#contract/teams/methods.ts'
import type { TeamBot, TeamTemplate } from '#contract/teams/team.ts'

import type { Brain } from '../../brain.ts'
import { announceGroup } from '../../services/groups/announceGroup.ts'
import { announceBot, makeBot } from '../bots/makeBot.ts'
import { readTeamFile, writeTeamFile } from './teamFile.ts'

const KEPT_MS = 30 * 60_000
const ranks = { never: 0, ask: 1, always: 2 } as const

/** Bots and groups that travel in files. */
export class Teams {
  readonly #brain: Brain
  /** What the person looks at; a newer file takes its place. */
  #pending: { readonly preview: TeamPreview; readonly team: TeamTemplate } | undefined

  constructor(brain: Brain) {
    this.#brain = brain
  }

  async export(target: { botIds: readonly string[] } | { groupId: string }, signal: AbortSignal): Promise<boolean> {
    const { store, host } = this.#brain
    const group = 'groupId' in target ? store.groups.get(target.groupId) ?? unknown('unknown_group') : undefined
    const ids = 'botIds' in target ? target.botIds : (group?.members ?? []).map(({ botId }) => botId)
    const bots = ids.map((id) => {
      const bot = store.bots.get(id)
      return bot && bot.kind !== 'agent' && bot.category === 'chat' ? bot : unknown('unknown_bot')
    })
    const team: TeamTemplate = { format: 'veskbot-team', version: 3, bots: bots.map((bot) => this.#describe(bot)), groups: group ? [this.#describeGroup(group)] : [] }
    let file: Buffer
    try {
      file = writeTeamFile(team)
    } catch (error) {
      throw error instanceof RangeError ? new RpcError(RpcErrorCodes.invalidParams, 'team_too_large') : error
    }
    const { saved } = await host.teams.save({ archive: file.toString('base64'), defaultName: group?.name ?? bots[0]?.name ?? 'Vesk Bot' }, signal)
    if (saved && bots[0]) store.audit.append({ botId: bots[0].id, kind: 'team.exported' })
    return saved
  }

  async pick(signal: AbortSignal): Promise<TeamPreview | null> {
    const { teams } = this.#brain.host
    const path = await teams.pickFile(signal)
    if (path === null) return null
    const bytes = Buffer.from(await teams.read(path, signal), 'base64')
    let team: TeamTemplate
    try {
      team = readTeamFile(bytes)
    } catch {
      throw new RpcError(RpcErrorCodes.invalidParams, 'team_unsafe')
    }
    const preview = this.#previewOf(team)
    this.#pending = { preview, team }
    return preview
  }

  async cancel(previewId: string | undefined): Promise<void> {
    if (previewId === undefined) await this.#brain.host.teams.cancel()
    else if (this.#pending?.preview.previewId === previewId) this.#pending = undefined
  }

  import(previewId: string): { botIds: string[]; groupIds: string[] } {
    const pending = this.#pending
    if (pending?.preview.previewId !== previewId || Date.parse(pending.preview.expiresAt) < Date.now()) {
      throw new RpcError(RpcErrorCodes.invalidParams, 'team_preview_expired')
    }
    const { store } = this.#brain
    const { team } = pending
    const made = store.database.transaction(() => {
      const bots = new Map(team.bots.map((bot) => [bot.ref, this.#make(bot)]))
      const idOf = (ref: string): string => bots.get(ref)?.id ?? unknown('team_unsafe')
      const groups = team.groups.map(({ name, members, coordinator, announcement, autoRoundLimit }) =>
        store.groups.create({ name, botIds: members.map(idOf), coordinatorBotId: idOf(coordinator), announcement, autoRoundLimit }))
      return { bots: [...bots.values()], groups }
    })
    this.#pending = undefined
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

  #previewOf({ bots, groups }: TeamTemplate): TeamPreview {
    const nameOf = (ref: string): string => bots.find((bot) => bot.ref === ref)?.name ?? ref
    return {
      previewId: randomUUID(),
      expiresAt: new Date(Date.now() + KEPT_MS).toISOString(),
      bots: bots.map((bot) => {
        const { name, description, systemPrompt, norms = '', avatarShape, avatarColor, avatarEyes, skills = [] } = bot
        return { name, description, systemPrompt, norms, avatarShape, avatarColor, avatarEyes, permissions: this.#permissionsOf(bot), leftOut: skills.length }
      }),
      groups: groups.map(({ name, members, announcement }) => ({ name, members: members.map(nameOf), announcement })),
    }
  }

  /** A file can only make a Bot more careful than the person's settings. */
  #permissionsOf({ permissionOverrides }: TeamBot): PermissionOverrides {
    const general = this.#brain.store.permissions.settings().levels
    return Object.fromEntries(CategorySchema.options.flatMap((category) => {
      const level = permissionOverrides[category]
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
    if (autoCheck) this.#brain.store.botAutoCheck.setDefault(made.id, true)
    return made
  }
}

function unknown(reason: string): never {
  throw new RpcError(RpcErrorCodes.invalidParams, reason)
}
