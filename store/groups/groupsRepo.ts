/*
 * Stores groups of Bots and builds each Group from its row, its current topic, its folders and its
 * present members. Reading goes through get, which the lists call once for each id they find.
 * Changes that need a check run in one transaction: they read the group, refuse what breaks a rule
 * by throwing, write, and return the group as it now stands. The rules are that the coordinator is
 * a member able to coordinate, that a folder workplace belongs to a member, and that seats are
 * unique among present members. Members that leave are only marked, so every reader of memberships
 * has to filter on left_at.
 */
import { randomUUID } from 'node:crypto'

import type { Bot } from '#contract/bots/bot.ts'
import { type Page, PageSchema } from '#contract/common/page.ts'
import {
  type Group,
  type GroupPage,
  GroupPageSchema,
  type GroupPatch,
  GroupPatchSchema,
  GroupSchema,
  type GroupWorkplace,
  MAX_GROUP_MEMBERS,
  type NewGroup,
  NewGroupSchema,
} from '#contract/groups/group.ts'

import { groupPermissionsKey } from '../approvals/permissionsRepo.ts'
import { groupExecutionKey } from '../execution/groupExecutionRepo.ts'
import type { SqlValue } from '../base/database.ts'
import { refuse } from '../base/errors.ts'
import { defaultPageLimit } from '../base/page.ts'
import { columns, defined, insertRow, now, parseJson, type Row, updateRow } from '../base/rows.ts'
import { removeSetting, removeSettingsBelow } from '../settings/settingRows.ts'
import type { Store } from '../store.ts'
import { deleteConversations, type RemovedFiles } from '../topics/deleteConversations.ts'
import { mainTopicOf } from '../topics/mainTopic.ts'

const groupColumns = columns(
  'id',
  'name',
  'coordinatorBotId',
  'announcement',
  'autoRoundLimit',
  'externalAgentStepContext',
  'paused',
  'workplace',
  'archivedAt',
  'createdAt',
  'updatedAt',
)

/**
 * Checked when a member is removed, so a group of two can't lose either.
 */
const minMembers = 2
/**
 * In ascending order, which is what makes addMember find the lowest free seat.
 */
const seats = Array.from({ length: MAX_GROUP_MEMBERS }, (_, position) => position)
const conversationIdsLimit = 50

/** Groups of Bots with their members, settings and main topic. */
export class GroupsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(id: string): Group | undefined {
    const row = this.#database.get<Row>(`SELECT ${groupColumns} FROM groups WHERE id = ?`, id)
    if (!row) return undefined
    const topic = this.#store.topics.forGroup(id)
    // A group without a topic is broken data, so this throws rather than returning undefined,
    // which means that the group doesn't exist.
    if (!topic) throw new Error('Missing group conversation')
    const { primaryFolderId, revision } = this.#store.groupFolders.identity(id)
    // SQLite holds the flags as 0 or 1 and the workplace as JSON text, so these are converted
    // before the schema checks the whole.
    return GroupSchema.parse({
      ...row,
      externalAgentStepContext: row.externalAgentStepContext === 1,
      paused: row.paused === 1,
      workplace: parseJson(row.workplace),
      conversationId: topic.id,
      topicTitle: topic.title,
      topicModelOverride: topic.modelOverride,
      topicArchivedAt: topic.archivedAt,
      folders: this.#store.groupFolders.list(id),
      primaryFolderId,
      workspaceRevision: revision,
      memberWorkspaces: this.#store.groupMemberWorkspaces.views(id, topic.id),
      members: this.#database.all(
        `SELECT ${columns('botId', 'position', 'joinedAt')} FROM group_members
        WHERE group_id = ? AND left_at IS NULL ORDER BY position`,
        id,
      ),
    })
  }

  /** The latest active first, by the last change of the main topic. */
  list(page: GroupPage = {}): Group[] {
    const { before = null, limit = defaultPageLimit, query = '', archived = false } = GroupPageSchema.parse(page)
    // Where the topic gives no time, the group's own updated_at counts. The place of before is
    // looked up inside listed, so an id from the other side of the archive gives NULL and an empty
    // page. With alpha at 10:05, gamma at 10:03 and Beta at 10:02, before alpha and limit 1 give
    // gamma. Using instr makes percent signs and underscores in the query plain characters, and an
    // empty query matches every name.
    return this.#groups(
      `WITH listed AS (
        SELECT id, name, coalesce(
          (SELECT updated_at FROM conversations WHERE id = ${mainTopicOf('groups.id')}), updated_at) AS active_at
        FROM groups WHERE archived_at IS ${archived ? 'NOT ' : ''}NULL
      )
      SELECT id FROM listed
      WHERE instr(lower(name), lower(?1)) > 0
        AND (?2 IS NULL OR (active_at, id) < (SELECT active_at, id FROM listed WHERE id = ?2))
      ORDER BY active_at DESC, id DESC LIMIT ?3`,
      query,
      before,
      limit,
    )
  }

  /** In the order of their ids. */
  forBot(botId: string, page: Page = {}): Group[] {
    // The order ascends here, so the page's before is the id after which to go on; the empty
    // string sorts ahead of all ids.
    const { before: after = '', limit = defaultPageLimit } = PageSchema.parse(page)
    const sql = `SELECT group_id AS id FROM group_members
      WHERE bot_id = ? AND left_at IS NULL AND group_id > ? ORDER BY group_id LIMIT ?`
    return this.#groups(sql, botId, after, limit)
  }

  idsForBot(botId: string): string[] {
    return this.#ids(
      'SELECT group_id AS id FROM group_members WHERE bot_id = ? AND left_at IS NULL ORDER BY group_id',
      botId,
    )
  }

  /** One step of a walk over the group's topics and threads, from the id after which it goes on. */
  conversationIds(id: string, after = ''): string[] {
    // The caller passes the last id it received to get the next 50; an empty answer ends the walk.
    return this.#ids(
      'SELECT id FROM conversations WHERE group_id = ? AND id > ? ORDER BY id LIMIT ?',
      id,
      after,
      conversationIdsLimit,
    )
  }

  create(input: NewGroup): Group {
    const { botIds, coordinatorBotId, workplace = { kind: 'coordinator' }, ...fields } = NewGroupSchema.parse(input)
    return this.#database.transaction(() => {
      const bots = botIds.map((botId) => this.#activeBot(botId))
      // Without a named coordinator the main Bot is taken wherever it stands in the list, else the
      // first chat Bot without a kind. For an agent, an image Bot and a chat Bot, that is the
      // third.
      const coordinator =
        coordinatorBotId === undefined
          ? (bots.find(({ isMain }) => isMain) ??
            bots.find(({ category, kind }) => category === 'chat' && kind === undefined))
          : bots.find(({ id }) => id === coordinatorBotId)
      if (!coordinator) refuse('Coordinator must be a member')
      checkCoordinator(coordinator)

      const id = randomUUID()
      const at = now()
      // The id, times and checked coordinator follow the spread, so they win over input fields of
      // the same name.
      insertRow(this.#database, 'groups', {
        ...defined(fields),
        id,
        coordinatorBotId: coordinator.id,
        workplace: JSON.stringify(workplace),
        createdAt: at,
        updatedAt: at,
      })
      for (const [position, botId] of botIds.entries()) this.#join(id, botId, position)
      // Has to come before #required, because get throws for a group that has no topic.
      this.#store.topics.createGroup(id)
      insertRow(this.#database, 'sidebar_entries', { conversationKey: `group:${id}`, chatGroupId: id })
      const group = this.#required(id)
      // The check needs the finished group with its members, so it comes last; a refusal rolls
      // back all the rows above.
      this.#checkWorkplace(group)
      return group
    })
  }

  /** What a change doesn't name stays as it is. */
  update(id: string, patch: GroupPatch): Group | undefined {
    // Dropping undefined values keeps a field that is present but empty from overwriting the
    // current one in the merge below.
    const changes = defined(GroupPatchSchema.parse(patch))
    return this.#database.transaction(() => {
      const current = this.get(id)
      if (!current) return undefined
      const group = GroupSchema.parse({ ...current, ...changes, updatedAt: now() })
      if (!isMember(group, group.coordinatorBotId)) refuse('Coordinator must be a member')
      // The coordinator must be active even if the patch doesn't touch it, so a group whose
      // coordinator was archived accepts a change only together with a new one.
      const coordinator = this.#activeBot(group.coordinatorBotId)
      // An agent that coordinates already may stay, but can't be newly chosen.
      checkCoordinator(coordinator, coordinator.id === current.coordinatorBotId)
      this.#checkWorkplace(group)

      updateRow(this.#database, 'groups', id, {
        name: group.name,
        coordinatorBotId: group.coordinatorBotId,
        announcement: group.announcement,
        autoRoundLimit: group.autoRoundLimit,
        externalAgentStepContext: group.externalAgentStepContext,
        paused: group.paused,
        workplace: JSON.stringify(group.workplace),
        updatedAt: group.updatedAt,
      })
      return group
    })
  }

  pause(id: string): void {
    updateRow(this.#database, 'groups', id, { paused: true, updatedAt: now() })
  }

  /** Either way the group is paused afterwards, so a restored one does nothing until the person says so. */
  setArchived(id: string, archived: boolean): Group {
    const at = now()
    updateRow(this.#database, 'groups', id, { archivedAt: archived ? at : null, paused: true, updatedAt: at })
    return this.#required(id)
  }

  addMember(id: string, botId: string): Group {
    return this.#database.transaction(() => {
      const group = this.#required(id)
      this.#activeBot(botId)
      // Comes after the check for an active Bot, so an archived member is refused and not simply
      // returned.
      if (isMember(group, botId)) return group
      const taken = new Set(group.members.map(({ position }) => position))
      // With seats 0, 2 and 3 taken this finds 1. Members that left don't count, as get leaves
      // them out.
      const seat = seats.find((position) => !taken.has(position))
      if (seat === undefined) refuse('Group is full')
      this.#join(id, botId, seat)
      this.#touch(id)
      return this.#required(id)
    })
  }

  removeMember(id: string, botId: string): Group {
    return this.#database.transaction(() => {
      const group = this.#required(id)
      if (!isMember(group, botId)) return group
      const { members, coordinatorBotId, workplace } = group
      const worksThere = workplace.kind === 'folder' && workplace.botId === botId
      // The coordinator and the Bot whose folder the group works in must first be replaced through
      // update.
      if (members.length <= minMembers || coordinatorBotId === botId || worksThere) {
        refuse('Cannot remove required member')
      }
      // Only fixed SQL text goes in here; the ids are bound to the placeholders by #exists.
      const openTask = "group_tasks WHERE group_id = ? AND assignee_bot_id = ? AND status = 'open'"
      if (this.#exists(openTask, id, botId)) refuse('Cancel member tasks first')
      // Marks the row instead of deleting it, so that #join can revive it later.
      this.#database.run('UPDATE group_members SET left_at = ? WHERE group_id = ? AND bot_id = ?', now(), id, botId)
      this.#touch(id)
      return this.#required(id)
    })
  }

  /** Deletes the group with all its topics, tasks and plans; the files that belonged to them are the caller's. */
  remove(id: string): RemovedFiles {
    return this.#database.transaction(() => {
      if (!this.#exists('groups WHERE id = ?', id)) refuse('Unknown group')
      const files = deleteConversations(this.#store, 'group_id', id)
      this.#database.run('DELETE FROM sidebar_entries WHERE chat_group_id = ?', id)
      // Settings are tied to a group only by the id inside their key, so each key has to be
      // removed by name.
      for (const prefix of ['group-plan-attempts', 'group-verification', 'group-verification-assignment']) {
        removeSetting(this.#database, `${prefix}:${id}`)
      }
      // The closing colon ends the id, so that no longer id beginning with the same characters
      // matches.
      removeSettingsBelow(this.#database, `group-verification-unstarted:${id}:`)
      for (const key of [groupPermissionsKey(id), groupExecutionKey(id)]) removeSetting(this.#database, key)
      this.#store.memories.clear({ scope: 'group', ownerId: id })
      this.#database.run('DELETE FROM groups WHERE id = ?', id)
      return files
    })
  }

  get #database() {
    return this.#store.database
  }

  #exists(from: string, ...values: SqlValue[]): boolean {
    // The first argument becomes part of the SQL, so callers pass fixed text and hand over values
    // separately.
    return this.#database.get(`SELECT 1 FROM ${from} LIMIT 1`, ...values) !== undefined
  }

  #ids(sql: string, ...values: SqlValue[]): string[] {
    return this.#database.all<{ id: string }>(sql, ...values).map(({ id }) => id)
  }

  #groups(sql: string, ...values: SqlValue[]): Group[] {
    // One read transaction lets the ids and the groups come from the same state. The order of the
    // ids is kept, and an id without a group is dropped.
    return this.#database.readTransaction(() => this.#ids(sql, ...values).flatMap((id) => this.get(id) ?? []))
  }

  #required(id: string): Group {
    return this.get(id) ?? refuse('Unknown group')
  }

  #activeBot(id: string): Bot {
    const bot = this.#store.bots.get(id)
    // An archived Bot is refused just like an unknown one.
    return bot && !bot.archivedAt ? bot : refuse('Unknown active Bot')
  }

  /** A member that left keeps its row, which comes back to life. */
  #join(groupId: string, botId: string, position: number): void {
    // Without the conflict clause a returning member would collide with its old row. The new seat
    // and joining time replace the old ones, and clearing left_at makes it a member again.
    insertRow(
      this.#database,
      'group_members',
      { groupId, botId, position, joinedAt: now() },
      `ON CONFLICT (group_id, bot_id) DO UPDATE
      SET position = excluded.position, joined_at = excluded.joined_at, left_at = NULL`,
    )
  }

  #touch(id: string): void {
    updateRow(this.#database, 'groups', id, { updatedAt: now() })
  }

  #checkWorkplace(group: Group): void {
    if (!this.#isWorkplace(group, group.workplace)) refuse('Invalid group workplace')
  }

  #isWorkplace(group: Group, workplace: GroupWorkplace): boolean {
    if (workplace.kind === 'coordinator') return true
    const { botId, folderId } = workplace
    // Tested before the folder, so even a home folder needs an owner who is in the group.
    if (!isMember(group, botId)) return false
    // A home folder is accepted without a lookup in working_folders; any other must be a row there
    // that belongs to the same Bot.
    return folderId === 'home' || this.#exists('working_folders WHERE id = ? AND bot_id = ?', folderId, botId)
  }
}

const isMember = ({ members }: Group, botId: string): boolean => members.some((member) => member.botId === botId)

/** Groups that an external agent coordinates already may keep it. */
function checkCoordinator({ kind, category }: Bot, unchanged = false): void {
  if (kind === 'agent' && !unchanged) refuse('agent_coordinator_unsupported')
  // Unlike for agents, staying unchanged is no exception here.
  if (category === 'image') refuse('image_coordinator_unsupported')
}
