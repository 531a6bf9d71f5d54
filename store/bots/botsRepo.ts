/*
 * Creates, reads, changes, archives and deletes the rows of `bots`, together with what hangs on
 * them in other tables and in `settings`. Each row that is read passes through `parseBot`, and
 * each write starts from a record that `BotSchema` has accepted, except archiving, which sets its
 * two columns directly. The methods that change a Bot check and write in one transaction, so a
 * refusal halfway leaves nothing behind. A Bot with topics goes in two steps: `archive` first,
 * then `purgeArchived`.
 */
import { randomUUID } from 'node:crypto'

import * as z from 'zod'

import { type Bot, BotCategorySchema, BotSchema } from '#contract/bots/bot.ts'
import type { Page } from '#contract/common/page.ts'

import { refuse } from '../base/errors.ts'
import { defaultPageLimit, readPage } from '../base/page.ts'
import { defined, insertRow, now, type Row, updateRow } from '../base/rows.ts'
import { removeSetting, writeSetting } from '../settings/settingRows.ts'
import type { Store } from '../store.ts'
import { deleteConversations, type RemovedFiles } from '../topics/deleteConversations.ts'
import { uniqueBotName } from './botName.ts'
import { avatarKey, botColumns, botValues, parseBot } from './botRow.ts'

const retentionMs = 30 * 86_400_000
const activeIdsLimit = 100

/**
 * What `create` sets itself, and what a change can't name.
 */
const madeHere = { id: true, createdAt: true, updatedAt: true } as const
export type NewBot = Omit<z.input<typeof BotSchema>, keyof typeof madeHere | 'isMain'> & { isMain?: boolean }

/** Its default would make a chat Bot of every Bot whose change doesn't name the category. */
const changeSchema = BotSchema.omit(madeHere).extend({ category: BotCategorySchema }).partial()
export type BotChange = z.input<typeof changeSchema>

export class BotsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(id: string): Bot | undefined {
    return this.#first('id = ?', id)
  }

  getMain(): Bot | undefined {
    return this.#first('is_main = 1')
  }

  /** Every Bot in the order of creation, archived ones included. */
  list(): Bot[] {
    return this.#database.all<Row>(`SELECT ${botColumns} FROM bots ORDER BY rowid`).map((row) => this.#read(row))
  }

  page(page: Page, includeArchived = false): Bot[] {
    // The filter also holds for the cursor: if the Bot that ended the last page has been archived
    // since, the next page is empty.
    const filters = includeArchived ? [] : ([['archived_at', null]] as const)
    return readPage<Row>(this.#database, { table: 'bots', columns: botColumns, timeColumn: 'created_at', page, filters }).map((row) => this.#read(row))
  }

  /** Those that can be brought back, the latest archived first. */
  archived(page: Page): Bot[] {
    // The sub-query must be called `bots`, since `botColumns` looks up the picture by `bots.id`.
    const table = '(SELECT * FROM bots WHERE archived_at IS NOT NULL) AS bots'
    return readPage<Row>(this.#database, { table, columns: botColumns, timeColumn: 'archived_at', page }).map((row) => this.#read(row))
  }

  /** One step of a walk over all active Bots, from the id after which it goes on. */
  activeIds(after = ''): string[] {
    // A caller goes on with the last id it got until a step comes back empty. Bots archived
    // between two steps don't upset the walk, because it goes by id and not by position.
    return this.#database
      .all<{ id: string }>('SELECT id FROM bots WHERE archived_at IS NULL AND id > ? ORDER BY id LIMIT ?', after, activeIdsLimit)
      .map(({ id }) => id)
  }

  archivedBefore(time: string, { before: after = '', limit = defaultPageLimit }: Page = {}): Bot[] {
    // `before` is the id after which the walk goes on, in ascending order, unlike in `page`. The
    // time itself is included.
    const where = 'archived_at <= ? AND id > ? ORDER BY id LIMIT ?'
    return this.#database.all<Row>(`SELECT ${botColumns} FROM bots WHERE ${where}`, time, after, limit).map((row) => this.#read(row))
  }

  /** With `exactName` a name that is taken is refused; otherwise it gets a number. */
  create(fields: NewBot, { exactName = false } = {}): Bot {
    return this.#database.transaction(() => {
      const at = now()
      // The order of the spreads matters: given fields override the defaults, and undefined ones
      // are dropped first so that they can't. The id and times come last, so a copied record never
      // keeps those of its source.
      const bot = BotSchema.parse({
        isMain: false,
        permissionOverrides: {},
        description: '',
        memoryMode: 'auto',
        memoryExtraction: true,
        archivedAt: null,
        ...defined(fields),
        thinkingPreference: fields.thinkingPreference === undefined ? fields.thinkingLevel : fields.thinkingPreference,
        id: randomUUID(),
        createdAt: at,
        updatedAt: at,
      })
      checkCategory(bot)
      // An archived Bot holds no name, so it needs no unique one until it comes back.
      if (!bot.archivedAt) bot.name = this.uniqueName(bot.name, exactName ? 'exact' : 'free')
      const { id, createdAt, kind } = bot
      // `botValues` covers only what can change later, so the fixed columns are added here.
      insertRow(this.#database, 'bots', { id, createdAt, googleCompatAt: at, kind, ...botValues(bot) })
      if (bot.avatarImage) this.saveAvatar(id, bot.avatarImage)
      return bot
    })
  }

  /** What a change doesn't name stays as it is. */
  update(id: string, change: BotChange): Bot | undefined {
    // An undefined field counts as not named; null is a value and clears the field.
    const changes = defined(changeSchema.parse(change))
    return this.#database.transaction(() => {
      const current = this.get(id)
      if (!current) return undefined
      // A time in `archivedAt` would archive the main Bot past the check in `archive`.
      if (current.isMain && (changes.isMain === false || changes.archivedAt)) refuse('Cannot archive main Bot')
      const bot = BotSchema.parse({ ...current, ...changes, updatedAt: now() })
      // Checked on the merged record, so naming the category that the Bot already has is allowed.
      if (bot.category !== current.category) refuse('Bot category is immutable')
      if (bot.kind !== current.kind) refuse('Bot kind is immutable')
      checkCategory(bot)
      if (!bot.archivedAt) {
        // Another Bot may have taken the name in the meantime, so a returning Bot gets a number,
        // while a name typed for an active one is refused if taken. The Bot's own id is left out
        // of the comparison.
        if (current.archivedAt) bot.name = this.uniqueName(bot.name, 'free', id)
        else if (changes.name !== undefined) bot.name = this.uniqueName(bot.name, 'exact', id)
      }
      // A value that this version can't read stays for the one that can, unless it is changed.
      const before = botValues(current)
      // With a stored thinking level "deep", both records say "off", so a new description is
      // written and "deep" stays in its column.
      updateRow(this.#database, 'bots', id, Object.fromEntries(Object.entries(botValues(bot)).filter(([field, value]) => value !== before[field])))
      if (changes.avatarImage !== undefined) this.saveAvatar(id, changes.avatarImage)
      return bot
    })
  }

  /** The Bot that always exists, named "Vesk" unless another active Bot has that name. */
  ensureMainBot(systemPrompt = ''): Bot {
    // Looking and creating share one transaction, so that no second main Bot can arise between
    // them. `create` opens its own inside it, so transactions must be able to nest.
    return this.#database.transaction(
      () =>
        this.getMain() ??
        this.create({
          name: 'Vesk',
          isMain: true,
          avatarShape: 'blob',
          avatarColor: 'violet',
          avatarEyes: 'marks',
          modelProvider: null,
          modelId: null,
          thinkingLevel: 'off',
          thinkingPreference: null,
          systemPrompt,
        }),
    )
  }

  archive(id: string): Bot | undefined {
    return this.#database.transaction(() => {
      const bot = this.get(id)
      if (!bot) return undefined
      if (bot.isMain) refuse('Cannot archive main Bot')
      const at = now()
      // Archiving again keeps the first time, so the 30 days don't start anew.
      updateRow(this.#database, 'bots', id, { archivedAt: bot.archivedAt ?? at, updatedAt: at })
      // Hides the Bot's direct conversation in the sidebar, making the entry if there is none yet.
      insertRow(
        this.#database,
        'sidebar_entries',
        { conversationKey: `dm:${id}`, botId: id, hiddenAt: at },
        'ON CONFLICT (conversation_key) DO UPDATE SET hidden_at = excluded.hidden_at',
      )
      return this.get(id)
    })
  }

  duplicate(id: string, avatarColor: string): Bot {
    const source = this.get(id)
    if (!source || source.archivedAt) refuse('Unknown active Bot')
    if (!avatarColor || avatarColor === source.avatarColor) refuse('Copy requires different color')
    // The copy takes over the picture too, saved under its own id, and its name gets a number
    // because the active source still holds it.
    return this.create({ ...source, isMain: false, avatarColor })
  }

  /** Deletes an archived Bot with all its topics, and names the files that go with them. */
  purgeArchived(id: string, at = new Date(), { userConfirmed = false } = {}): RemovedFiles | undefined {
    return this.#database.transaction(() => {
      const bot = this.get(id)
      if (!bot) return undefined
      const archivedFor = bot.archivedAt ? at.getTime() - Date.parse(bot.archivedAt) : undefined
      // The confirmation replaces only the waiting time: the main Bot and one that isn't archived
      // are refused even with it.
      if (bot.isMain || archivedFor === undefined || (archivedFor < retentionMs && !userConfirmed)) refuse('Bot retention not expired')
      // A membership that has ended counts too, as `left_at` isn't asked for.
      if (this.#database.get('SELECT 1 FROM group_members WHERE bot_id = ?', id)) refuse('Archived Bot still belongs to group')
      const files = deleteConversations(this.#store, 'bot_id', id)
      for (const table of ['grants', 'bot_sessions', 'bot_workplace', 'working_folders', 'sidebar_entries']) {
        this.#database.run(`DELETE FROM ${table} WHERE bot_id = ?`, id)
      }
      for (const table of ['scoped_memories', 'scoped_memory_proposals']) {
        // The scope belongs to the condition because `owner_id` alone doesn't say what kind of
        // owner is meant.
        this.#database.run(`DELETE FROM ${table} WHERE scope = 'bot' AND owner_id = ?`, id)
      }
      this.#store.memoryUndos.clear(id)
      // Rows in `settings` carry the id only within their key, so they have to be removed by name.
      removeSetting(this.#database, `topic:${id}`)
      this.#store.botRoles.clear(id)
      this.#delete(id)
      return files
    })
  }

  /** For a Bot without data of its own: one that has topics can't be deleted this way. */
  remove(id: string): boolean {
    return this.#database.transaction(() => {
      const bot = this.get(id)
      if (!bot) return false
      if (bot.isMain) refuse('Cannot delete main Bot')
      this.#database.run('DELETE FROM sidebar_entries WHERE bot_id = ?', id)
      return this.#delete(id)
    })
  }

  uniqueName(name: string, mode: 'exact' | 'free', exceptId?: string): string {
    return uniqueBotName(this.#database, name, mode, exceptId)
  }

  /**
   * Stored as JSON text, because `parseBot` reads it back with `readText`.
   */
  saveAvatar(id: string, picture: string | null): void {
    if (picture === null) removeSetting(this.#database, avatarKey(id))
    else writeSetting(this.#database, avatarKey(id), JSON.stringify(picture))
  }

  get #database() {
    return this.#store.database
  }

  /**
   * `where` goes into the SQL as it stands, so it must be a fixed text; values belong in `values`,
   * which are bound.
   */
  #first(where: string, ...values: string[]): Bot | undefined {
    const row = this.#database.get<Row>(`SELECT ${botColumns} FROM bots WHERE ${where}`, ...values)
    return row && this.#read(row)
  }

  #read(row: Row): Bot {
    // Each field that had to be replaced is reported with the Bot's id, and reading goes on.
    return parseBot(row, (field) => this.#store.passedOver(`bots.${row.id}.${field}`))
  }

  /**
   * Both ways of deleting end here, so that the picture in `settings` goes with the row.
   */
  #delete(id: string): boolean {
    removeSetting(this.#database, avatarKey(id))
    return this.#database.run('DELETE FROM bots WHERE id = ?', id) > 0
  }
}

function checkCategory(bot: Bot): void {
  // A chat Bot may have no image mode. Any other needs a mode, a provider and a model, and can't
  // be the main Bot.
  const valid =
    bot.category === 'chat' ? !bot.imageMode : !bot.isMain && bot.imageMode && bot.modelProvider && bot.modelId
  if (!valid) refuse('Invalid Bot category or image mode')
}
