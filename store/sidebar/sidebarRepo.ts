/*
 * Keeps one sidebar entry for each Bot or group chat, and the sections that entries can be filed
 * under. Entries come into being on demand: update, open, read and activity first check that the
 * Bot or group is active, and insert the row if it is missing. No position is stored for an entry;
 * list ranks them in SQL at each call, by pin, latest message and key. Rows are parsed by the
 * contract's schemas on their way out, and update and updateGroup also parse the merged record
 * before they write it.
 */
import { randomUUID } from 'node:crypto'

import { type Page, PageSchema } from '#contract/common/page.ts'
import {
  type SidebarEntry,
  SidebarEntrySchema,
  type SidebarGroup,
  SidebarGroupSchema,
  SidebarKeySchema,
} from '#contract/sidebar/sidebar.ts'

import { refuse } from '../base/errors.ts'
import { visibleImportedRows } from '../base/importVisibility.ts'
import { defaultPageLimit } from '../base/page.ts'
import { columns, defined, insertRow, now, type Row, type Values, updateRow } from '../base/rows.ts'
import { waitsForPlan } from '../plans/pendingPlans.ts'
import type { Store } from '../store.ts'

/**
 * Two columns sound alike: chat_group_id is the group whose chat this is, group_id the section the
 * entry is filed under. For a Bot's entry chat_group_id is null, so waitingForPlan is 0 there.
 */
const entryColumns = `${columns('conversationKey', 'pinnedAt', 'groupId', 'hiddenAt', 'unread', 'lastReadAt')},
  chat_group_id IS NOT NULL AND ${waitsForPlan('chat_group_id')} AS waitingForPlan`
const groupColumns = columns('id', 'name', 'position', 'collapsed', 'createdAt')

/**
 * SQL for the time of the owner's latest message, null if there is none. Conversations of internal
 * tasks and imported ones that aren't visible don't count. The condition is spliced in as text, so
 * it has to be a constant of the code.
 */
const newestMessage = (owner: string): string => `(
  SELECT last_message_at FROM conversations
  WHERE ${owner} AND internal_task_id IS NULL AND last_message_at IS NOT NULL AND ${visibleImportedRows('import_id')}
  ORDER BY last_message_at DESC LIMIT 1)`

/** Every entry of an active Bot or group with its place; ?1 is 1 when the hidden ones count too. */
const ranked = `SELECT entries.*, row_number() OVER (
    ORDER BY pinned_at IS NULL, pinned_at DESC, CASE
      WHEN entries.bot_id IS NOT NULL
        THEN coalesce(${newestMessage("conversations.bot_id = entries.bot_id AND kind = 'dm'")}, bots.created_at)
      ELSE coalesce(${newestMessage('conversations.group_id = entries.chat_group_id')}, groups.created_at, '') END DESC,
    conversation_key DESC) AS place
  FROM sidebar_entries AS entries
  LEFT JOIN bots ON bots.id = entries.bot_id
  LEFT JOIN groups ON groups.id = entries.chat_group_id
  WHERE (?1 OR hidden_at IS NULL)
    AND (entries.bot_id IS NULL OR bots.id IS NOT NULL AND bots.archived_at IS NULL)
    AND (entries.chat_group_id IS NULL OR groups.id IS NOT NULL AND groups.archived_at IS NULL)`

/**
 * What a caller may change directly. The time of reading is set by open and read, and
 * waitingForPlan is worked out in the query.
 */
export type SidebarChange = Partial<Pick<SidebarEntry, 'pinnedAt' | 'groupId' | 'hiddenAt' | 'unread'>>

/** The entries of the sidebar, one for each Bot and each group, and the sections that the person made. */
export class SidebarRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(key: string): SidebarEntry | undefined {
    const row = this.#database.get<Row>(
      `SELECT ${entryColumns} FROM sidebar_entries WHERE conversation_key = ?`,
      SidebarKeySchema.parse(key),
    )
    return row && parseEntry(row)
  }

  /** The entry, made when it is missing; its Bot or group must be active. */
  ensure(key: string): SidebarEntry {
    // The target is checked even when the row exists, so an archived Bot's entry is refused
    // although get would still return it. On a conflict the existing row stays as it is.
    insertRow(this.#database, 'sidebar_entries', this.#target(key), 'ON CONFLICT DO NOTHING')
    return this.get(key) ?? refuse('Unknown active sidebar target')
  }

  /** Adds the entries of active Bots and groups that have none. */
  repairMissing(): number {
    // The three arguments become part of the SQL, so they must be constants, as in the calls
    // below. Rows that conflict aren't counted, which makes the sum the number of entries really
    // added.
    const add = (column: string, kind: string, table: string): number =>
      this.#database.run(
        `INSERT INTO sidebar_entries (conversation_key, ${column}) SELECT '${kind}:' || id, id FROM ${table}
        WHERE archived_at IS NULL ON CONFLICT DO NOTHING`,
      )
    return this.#database.transaction(() => add('bot_id', 'dm', 'bots') + add('chat_group_id', 'group', 'groups'))
  }

  /**
   * Makes the entry if needed. A field that is undefined keeps its value, while null clears a pin,
   * a section or the hiding.
   */
  update(key: string, change: SidebarChange): SidebarEntry {
    return this.#database.transaction(() => {
      // The schema judges the merged entry before the UPDATE, so a bad change throws inside the
      // transaction and nothing of it is written.
      const entry = SidebarEntrySchema.parse({ ...this.ensure(key), ...defined(change) })
      this.#database.run(
        'UPDATE sidebar_entries SET pinned_at = ?, group_id = ?, hidden_at = ?, unread = ? WHERE conversation_key = ?',
        entry.pinnedAt,
        entry.groupId,
        entry.hiddenAt,
        Number(entry.unread),
        key,
      )
      return entry
    })
  }

  /** The person opened the chat. */
  open(key: string): SidebarEntry {
    return this.#markRead(key, 'hidden_at = NULL,')
  }

  /** The person read the chat elsewhere: a hidden entry stays hidden. */
  read(key: string): SidebarEntry {
    return this.#markRead(key, '')
  }

  /** A message arrived. One statement, since every message passes here. */
  activity(key: string, unread: boolean): void {
    // Here a conflict does change the row: the message brings a hidden chat back, and unread takes
    // the value passed, so false clears the mark. The time of the last reading stays.
    insertRow(
      this.#database,
      'sidebar_entries',
      { ...this.#target(key), unread },
      'ON CONFLICT (conversation_key) DO UPDATE SET hidden_at = NULL, unread = excluded.unread',
    )
  }

  /** Pinned entries first, then by the latest message. `before` is the Bot or group of the last entry. */
  list({ before, limit = defaultPageLimit }: Page = {}, includeHidden = false): SidebarEntry[] {
    PageSchema.parse({ before, limit })
    const hidden = Number(includeHidden)
    // Places are numbered after filtering, so they run from 1 without gaps. The page after a
    // cursor needs the ranking twice, for the cursor's own place and for the rows behind it;
    // materializing computes it once. If the cursor's entry has been hidden or archived meanwhile,
    // its place is null, the comparison holds for no row and the page is empty.
    const rows =
      before === undefined
        ? this.#database.all<Row>(`SELECT ${entryColumns} FROM (${ranked}) ORDER BY place LIMIT ?2`, hidden, limit)
        : this.#database.all<Row>(
            `WITH ranked AS MATERIALIZED (${ranked}) SELECT ${entryColumns} FROM ranked
            WHERE place > (SELECT place FROM ranked WHERE ?3 IN (bot_id, chat_group_id)) ORDER BY place LIMIT ?2`,
            hidden,
            limit,
            before,
          )
    return rows.map(parseEntry)
  }

  /** Archived Bots and groups together. */
  archivedCount(): number {
    const archived = (table: string): string => `(SELECT count(*) FROM ${table} WHERE archived_at IS NOT NULL)`
    return this.#database.get<{ count: number }>(`SELECT ${archived('bots')} + ${archived('groups')} AS count`)?.count ?? 0
  }

  group(id: string): SidebarGroup | undefined {
    const row = this.#database.get<Row>(`SELECT ${groupColumns} FROM sidebar_groups WHERE id = ?`, id)
    return row && parseGroup(row)
  }

  /**
   * The id breaks ties, so paging neither skips nor repeats sections that share a position. A
   * cursor whose section is gone gives an empty page, since a comparison with null holds for no
   * row.
   */
  groups(page: Page = {}): SidebarGroup[] {
    const { before = null, limit = defaultPageLimit } = PageSchema.parse(page)
    return this.#database
      .all<Row>(
        `SELECT ${groupColumns} FROM sidebar_groups
        WHERE ?1 IS NULL OR (position, id) > (SELECT position, id FROM sidebar_groups WHERE id = ?1)
        ORDER BY position, id LIMIT ?2`,
        before,
        limit,
      )
      .map(parseGroup)
  }

  createGroup(name: string): SidebarGroup {
    return this.#database.transaction(() => {
      // For an empty table max is null and coalesce gives 0; with positions 1 and 4 the next is 5.
      // Reading the maximum and inserting belong in one transaction, or two sections could end up
      // with the same position.
      const next = this.#database.get<{ position: number }>('SELECT coalesce(max(position) + 1, 0) AS position FROM sidebar_groups')
      const position = next?.position ?? 0
      const group = SidebarGroupSchema.parse({ id: randomUUID(), name, position, collapsed: false, createdAt: now() })
      insertRow(this.#database, 'sidebar_groups', group)
      return group
    })
  }

  /**
   * Gives nothing back for an unknown id. The other sections don't move when a position changes,
   * so two may share one and are then ordered by id.
   */
  updateGroup(id: string, change: Partial<Pick<SidebarGroup, 'name' | 'position' | 'collapsed'>>): SidebarGroup | undefined {
    const current = this.group(id)
    if (!current) return undefined
    const group = SidebarGroupSchema.parse({ ...current, ...defined(change) })
    updateRow(this.#database, 'sidebar_groups', id, { name: group.name, position: group.position, collapsed: group.collapsed })
    return group
  }

  /** Entries of a section that is gone count as filed nowhere. */
  removeGroup(id: string): boolean {
    return this.#database.run('DELETE FROM sidebar_groups WHERE id = ?', id) > 0
  }

  get #database() {
    return this.#store.database
  }

  /**
   * Turns a key into the columns that name its owner, after checking that this owner exists and
   * isn't archived: "dm:x" sets botId to x, the other kind sets chatGroupId.
   */
  #target(key: string): Values {
    const [kind, id = ''] = SidebarKeySchema.parse(key).split(':')
    const table = kind === 'dm' ? 'bots' : 'groups'
    if (!this.#database.get(`SELECT 1 FROM ${table} WHERE id = ? AND archived_at IS NULL`, id)) refuse('Unknown active sidebar target')
    return kind === 'dm' ? { conversationKey: key, botId: id } : { conversationKey: key, chatGroupId: id }
  }

  /**
   * The entry has to exist first, as an UPDATE of a missing row would change nothing; the second
   * ensure reads it back with the new time. alsoSet is SQL and must end with a comma unless it is
   * empty.
   */
  #markRead(key: string, alsoSet: string): SidebarEntry {
    return this.#database.transaction(() => {
      this.ensure(key)
      const sql = `UPDATE sidebar_entries SET ${alsoSet} unread = 0, last_read_at = ? WHERE conversation_key = ?`
      this.#database.run(sql, now(), key)
      return this.ensure(key)
    })
  }
}

/**
 * SQLite returns 0 or 1 for the two flags, so they become booleans before the schema sees them. A
 * row that the schema rejects throws.
 */
const parseEntry = (row: Row): SidebarEntry =>
  SidebarEntrySchema.parse({ ...row, unread: row.unread === 1, waitingForPlan: row.waitingForPlan === 1 })

const parseGroup = (row: Row): SidebarGroup => SidebarGroupSchema.parse({ ...row, collapsed: row.collapsed === 1 })
