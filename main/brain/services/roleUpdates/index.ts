/*
 * Brings Bots up to the newest version of their role, whose number is the length of the role's
 * `versions` list. At start `behind` picks the Bots to move and `follow` applies what loosens no
 * permission; the rest shows up in `preview` until `adopt` or `decline` answers it. `adopt` needs
 * the revision of a `preview` that still holds, so the two must work out the same update. The
 * state lies in the Bot's own `role.version` and in its `botRoles` record, where `declined`
 * silences one version and `replaced` holds what `restore` puts back. `#apply` and `restore`
 * change both within one transaction and announce the Bot afterwards.
 */
import { createHash } from 'node:crypto'

import { type ChangedLevel, type RoleUpdate, roleUpdate } from '#builtin/roleUpdate.ts'
import { roles } from '#builtin/roles/index.ts'
import type { Bot, BotPatch } from '#contract/bots/bot.ts'
import type { BuiltinChange, BuiltinUpdatePreview } from '#contract/builtin/update.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Language } from '#contract/text/language.ts'
import type { ReplacedByRole } from '#store/bots/botRolesRepo.ts'

import { logFault } from '../../../log/fault.ts'
import { type Brain, defineService } from '../../brain.ts'

/**
 * Ordered by freedom, so that `follow` can compare two levels as numbers.
 */
const ranks = { never: 0, ask: 1, always: 2 } as const

/** Lets Bots follow the newer versions of the roles that they were made from. */
class RoleUpdates {
  readonly #brain: Brain

  constructor(brain: Brain) {
    this.#brain = brain
  }

  /**
   * Null means there is nothing to offer: no role to follow, or the newest version reached with
   * nothing to take back. A Bot that is current but has `replaced` still gets a preview, with
   * empty `changes` and `kept`, since `restore` is open to it.
   */
  preview(botId: string, language: Language): BuiltinUpdatePreview | null {
    const made = this.#find(botId)
    if (!made) return null
    const { bot, role, version } = made
    const toVersion = role.versions.length
    const { declined, replaced } = this.#store.botRoles.get(botId)
    const isCurrent = version >= toVersion
    if (isCurrent && !replaced) return null
    const update = roleUpdate(role, version, bot)
    const shown = {
      state: isCurrent ? 'current' : 'available',
      restorable: replaced !== undefined,
      sourceId: role.id,
      fromVersion: version,
      toVersion,
      dismissed: declined === toVersion,
      changes: isCurrent ? [] : linesOf(update),
      kept: isCurrent ? [] : [...update.kept],
    } satisfies Omit<BuiltinUpdatePreview, 'revision' | 'name'>
    // The lines tell what changes, and the update to what.
    const revision = createHash('sha256').update(JSON.stringify([shown, update])).digest('hex').slice(0, 16)
    // The name is added after hashing, so the revision is the same in each language. `adopt`
    // relies on this when it asks for the preview in English.
    return { ...shown, revision, name: role.name[language] }
  }

  /** What the person has seen, and only that. */
  adopt(botId: string, toVersion: number, revision: string): void {
    const made = this.#find(botId)
    // The preview is worked out anew and its hash compared, so an edit to the Bot that alters the
    // update, or a newer role version, makes the call fail instead of applying something else than
    // was shown. A preview that is null by now fails as well.
    if (!made || toVersion !== made.role.versions.length || revision !== this.preview(botId, 'en')?.revision) throw new RpcError(RpcErrorCodes.busy, 'builtin_update_changed')
    const update = roleUpdate(made.role, made.version, made.bot)
    this.#apply(made, update, toVersion)
    this.#record(made.bot, update.levels.length > 0 ? 'permission' : 'adopted')
  }

  decline(botId: string, version: number): void {
    const made = this.#find(botId)
    if (!made) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
    // The record is spread in so that `replaced` survives and `restore` still works. `declined` is
    // compared with the newest number, so declining 2 no longer counts once version 3 exists.
    this.#store.botRoles.set(botId, { ...this.#store.botRoles.get(botId), declined: version })
    this.#record(made.bot, 'kept')
  }

  /** Gives the lines that stay, since the person has changed them after the update. */
  restore(botId: string): BuiltinChange[] {
    const made = this.#find(botId)
    const { replaced } = this.#store.botRoles.get(botId)
    if (!made || !replaced) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
    const { bot, role } = made
    // Turns each change around: `ask` to `never` becomes `never` to `ask`. From here on `from` is
    // what the update had set and `to` what was there before.
    const levels = replaced.levels.map(({ category, from, to }) => ({ category, from: to, to: from }))
    // Only a level that still has the value the update gave it goes back; one changed since then
    // is left alone and reported as kept.
    const isSame = ({ category, from }: { category: ChangedLevel['category']; from: unknown }): boolean => bot.permissionOverrides?.[category] === from
    const hasNorms = replaced.norms !== undefined && replaced.norms.to === (bot.norms ?? '')
    this.#store.database.transaction(() => {
      this.#store.bots.update(botId, {
        ...(hasNorms && { norms: replaced.norms?.from }),
        permissionOverrides: withLevels(bot, levels.filter(isSame)),
        role: { id: role.id, version: replaced.version },
      })
      // Back at the older version, the Bot would count as behind at the next start. Marking the
      // newest version as declined keeps `behind` from picking it, and leaving out `replaced`
      // means there is nothing to restore twice.
      this.#store.botRoles.set(botId, { declined: role.versions.length })
    })
    this.#announce(bot)
    return [
      ...(replaced.norms && !hasNorms ? [{ item: 'norms', action: 'keep', reason: 'changed' } as const] : []),
      ...levels.filter((level) => !isSame(level)).map(({ category }) => ({ item: 'permission', action: 'keep', category, reason: 'changed' }) as const),
    ]
  }

  /** Those that could follow a newer version by themselves. */
  behind(): Bot[] {
    return this.#store.bots.list().filter((bot) => {
      const made = this.#made(bot)
      const newest = made?.role.versions.length ?? 0
      return made && made.version < newest && this.#store.botRoles.get(bot.id).declined !== newest
    })
  }

  /** Whatever gives a Bot more freedom than it has waits for the person. */
  follow(botId: string): void {
    const made = this.#find(botId)
    if (!made) return
    const newest = made.role.versions.length
    const update = roleUpdate(made.role, made.version, made.bot)
    const general = this.#store.permissions.settings().levels
    // Without an override of its own, a Bot is measured by the general level. From `never` to
    // `ask` is 1 against 0 and waits; from `ask` to `never` is 0 against 1 and goes through.
    const levels = update.levels.filter(({ category, from, to }) => ranks[to] <= ranks[from ?? general[category]])
    const isWhole = levels.length === update.levels.length
    // With a level held back, the Bot stays at its old version, so the next preview still starts
    // there and shows the remainder. A whole update is applied even without any change, as that
    // moves the version number on.
    if (isWhole || update.norms || levels.length > 0) this.#apply(made, { ...update, levels }, isWhole ? newest : made.version)
  }

  get #store() {
    return this.#brain.store
  }

  #find(botId: string) {
    return this.#made(this.#store.bots.get(botId))
  }

  /** The main Bot is nobody's role. */
  #made(bot: Bot | undefined) {
    // An archived Bot or an unknown role id gives undefined too. `preview` and `follow` then do
    // nothing, while `adopt`, `decline` and `restore` throw.
    const role = bot?.isMain || bot?.archivedAt ? undefined : roles.find(({ id }) => id === bot?.role?.id)
    return bot?.role && role ? { bot, role, version: bot.role.version } : undefined
  }

  #apply({ bot, role, version }: { bot: Bot; role: { id: string }; version: number }, { norms, levels }: RoleUpdate, reached: number): void {
    const { replaced } = this.#store.botRoles.get(bot.id)
    // The rest of an update that the program had begun by itself is taken back with it.
    const earlier: ReplacedByRole | undefined = replaced?.version === version ? replaced : undefined
    const hasChanges = norms !== undefined || levels.length > 0
    // The Bot and the record of its former values are written together; one without the other
    // would leave a change that can't be taken back, or a record of one that never happened.
    this.#store.database.transaction(() => {
      this.#store.bots.update(bot.id, {
        ...(norms && { norms: norms.to }),
        permissionOverrides: withLevels(bot, levels),
        role: { id: role.id, version: reached },
      })
      this.#store.botRoles.set(bot.id, { replaced: hasChanges ? joined({ version, norms, levels: [...levels] }, earlier) : earlier })
    })
    this.#announce(bot)
  }

  #announce({ id: botId }: Bot): void {
    this.#brain.emit('bots.changed', { botId, reason: 'updated' })
  }

  #record({ id: botId }: Bot, reasonCode: 'adopted' | 'permission' | 'kept'): void {
    this.#store.audit.append({ botId, kind: 'builtin.updated', detail: { reasonCode } })
  }
}

/** Of what was replaced twice, the first values are those to go back to. */
function joined({ version, norms, levels }: ReplacedByRole, earlier: ReplacedByRole | undefined): ReplacedByRole {
  // Example: norms went from A to B, now from B to C, which is kept as A to C. Levels that only
  // the earlier step touched are carried over as they are. `has` is asked rather than the value,
  // because an undefined `from` is a real answer: there was no override before.
  const before = new Map(earlier?.levels.map((level) => [level.category, level]))
  const untouched = [...before.values()].filter(({ category }) => levels.every((level) => level.category !== category))
  return {
    version,
    norms: norms ? { from: earlier?.norms?.from ?? norms.from, to: norms.to } : earlier?.norms,
    levels: [...untouched, ...levels.map((level) => ({ ...level, from: before.has(level.category) ? before.get(level.category)?.from : level.from }))],
  }
}

function linesOf({ norms, levels }: RoleUpdate): BuiltinChange[] {
  return [
    ...(norms ? [{ item: 'norms', action: 'update' } as const] : []),
    ...levels.map(({ category, from, to }) => ({ item: 'permission', action: from ? 'update' : 'add', category, from, to }) as const),
  ]
}

function withLevels({ permissionOverrides }: Bot, levels: readonly { category: ChangedLevel['category']; to?: ChangedLevel['to'] | undefined }[]): BotPatch['permissionOverrides'] {
  // Later entries win, so the given levels replace the Bot's own and other categories stay. A
  // level whose `to` is undefined, as when an added one is taken back, sets its category to
  // undefined.
  return { ...permissionOverrides, ...Object.fromEntries(levels.map(({ category, to }) => [category, to])) }
}

export const services = defineService((brain) => {
  const updates = new RoleUpdates(brain)
  // Each Bot has its own try, so one that fails is logged and noted under its id while the others
  // still follow. Success is reported under the same task.
  for (const { id, name } of updates.behind()) {
    const task = { task: 'builtin_update', subject: id } as const
    try {
      updates.follow(id)
      brain.store.backgroundFailures.succeeded(task)
    } catch (error) {
      logFault(brain, { module: 'brain', event: 'role_update_failed' }, error)
      brain.store.backgroundFailures.failed({ ...task, reasonCode: 'failed' }, name)
    }
  }
  return updates
})
