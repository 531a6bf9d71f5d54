import * as z from 'zod'

import type { ManagedWorktreeState } from '#contract/changes/worktree.ts'
import { IdSchema } from '#contract/common/id.ts'
import { datetime } from '#contract/common/time.ts'

import type { SqlValue } from '../base/database.ts'
import { insertedBefore } from '../base/insertionOrder.ts'
import { type ManagedIdentity, ManagedIdentitySchema } from '../base/managedIdentity.ts'
import { columns, columnsOf, insertRow, json, now, parseJson, type Row, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'
import {
  type NewWorktree,
  NewWorktreeSchema,
  parseWorktree,
  type StoredWorktree,
  worktreeColumns,
  type WorktreeIdentity,
} from './worktreeRow.ts'

const ownerSchema = z.strictObject({
  taskId: IdSchema,
  integrationPath: z.string(),
  groupId: IdSchema,
  sourceConversationId: IdSchema,
})
/** With the group's task that decides about the worktree, if there is one. */
export type ListedWorktree = StoredWorktree & Partial<z.infer<typeof ownerSchema>>

const allocationSchema = z.strictObject({
  id: IdSchema,
  botId: IdSchema,
  scopeKey: z.string(),
  /** The folder that the new worktree will lie in. */
  parentPath: z.string(),
  identity: ManagedIdentitySchema,
  expiresAt: datetime,
  /** The worktree that was made of it. */
  consumedBy: IdSchema.nullable(),
})
export type StoredAllocation = z.infer<typeof allocationSchema>

export interface WorktreeScope {
  botId: string
  sourcePath: string
  /** Both name the group's topic whose tasks' worktrees belong to the scope too. */
  groupId?: string
  topicId?: string
}

export interface GitOperation {
  worktreeId: string
  kind: string
  state: string
  /** JSON of the caller's own form, like `observed`. */
  expected: string
  observed: string | null
}

const isTaskless = 'NOT EXISTS (SELECT 1 FROM group_member_workspaces WHERE worktree_id = managed_worktrees.id)'
const inScope = `source_path = ?1 AND managed_worktrees.state <> 'removed' AND (
  managed_worktrees.bot_id = ?2 AND ${isTaskless}
  OR managed_worktrees.id IN (SELECT worktree_id FROM group_member_workspaces WHERE group_id = ?3 AND source_conversation_id = ?4))`

/** One more than a project may have. */
const maxOfProject = 251
const maxViews = 50
const maxBindings = 501

/**
 * What the system knows of the worktrees that it manages. The records grant nothing: before anything is done to a
 * worktree, its folders on the disk are compared with their recorded identities.
 */
export class ManagedWorktreesRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(id: string): StoredWorktree | undefined {
    return this.#all('id = ?', id)[0]
  }

  /** The worktree that a request made. */
  request(requestId: string): StoredWorktree | undefined {
    return this.#all('request_id = ?', requestId)[0]
  }

  byPath(path: string): StoredWorktree | undefined {
    return this.#all("path = ? AND state = 'ready'", path)[0]
  }

  /** Every worktree of the repository that isn't removed; they are only candidates for what the caller looks for. */
  project(commonDir: string): ListedWorktree[] {
    return this.#listed(
      `common_dir = ? AND managed_worktrees.state <> 'removed' ORDER BY managed_worktrees.id LIMIT ${maxOfProject}`,
      commonDir,
    )
  }

  /** Whether a group's task decides about the worktree. */
  taskOwned(id: string): boolean {
    return this.#database.get('SELECT 1 FROM group_member_workspaces WHERE worktree_id = ?', id) !== undefined
  }

  count(commonDir: string): number {
    const sql = "SELECT count(*) AS count FROM managed_worktrees WHERE common_dir = ? AND state <> 'removed'"
    return this.#database.get<{ count: number }>(sql, commonDir)?.count ?? 0
  }

  /** The Bot's own of a folder, removed ones included, newest first; one more than the limit tells that others follow. */
  list(botId: string, sourcePath: string, limit: number, before: string | null = null): StoredWorktree[] {
    return this.#all(
      `bot_id = ?1 AND source_path = ?2 AND ${isTaskless} AND ${insertedBefore('managed_worktrees', '?3')}
      ORDER BY rowid DESC LIMIT ?4`,
      botId,
      sourcePath,
      before,
      limit + 1,
    )
  }

  /** Those that the scope may look at, the selected one first. */
  views(scope: WorktreeScope, selectedId: string | null = null): StoredWorktree[] {
    return this.#all(
      `${inScope} AND state = 'ready' ORDER BY id IS ?5 DESC, rowid DESC LIMIT ${maxViews}`,
      ...scopeValues(scope),
      selectedId,
    )
  }

  /** Those that the scope may manage, newest first; one more than the limit tells that others follow. */
  listForScope(scope: WorktreeScope, limit: number, before: string | null = null): ListedWorktree[] {
    return this.#listed(
      `${inScope} AND ${insertedBefore('managed_worktrees', '?5')}
      ORDER BY managed_worktrees.rowid DESC LIMIT ?6`,
      ...scopeValues(scope),
      before,
      limit + 1,
    )
  }

  /** From now on the scope works in this worktree and in no other. */
  bind(scopeKey: string, botId: string, worktreeId: string, identity: WorktreeIdentity): void {
    insertRow(
      this.#database,
      'managed_worktree_bindings',
      { scopeKey, worktreeId, botId, identityJson: JSON.stringify(identity), updatedAt: now() },
      `ON CONFLICT (scope_key) DO UPDATE SET worktree_id = excluded.worktree_id, bot_id = excluded.bot_id,
        identity_json = excluded.identity_json, updated_at = excluded.updated_at`,
    )
  }

  /** A scope that grew out of another works where that one does. */
  bindAlike(scopeKey: string, sourceKey: string): void {
    const sql = `INSERT INTO managed_worktree_bindings (scope_key, worktree_id, bot_id, identity_json, updated_at)
      SELECT ?, worktree_id, bot_id, identity_json, ? FROM managed_worktree_bindings WHERE scope_key = ?`
    this.#database.run(sql, scopeKey, now(), sourceKey)
  }

  /** The worktree that the scope works in. */
  bound(scopeKey: string): StoredWorktree | undefined {
    return this.#all("id = (SELECT worktree_id FROM managed_worktree_bindings WHERE scope_key = ?) AND state <> 'removed'", scopeKey)[0]
  }

  /** Those that an earlier process was changing. */
  unsettled(): StoredWorktree[] {
    return this.#all("state IN ('creating', 'integrating', 'removing') ORDER BY rowid")
  }

  /** The scopes that work in the worktree. */
  bindings(worktreeId: string): string[] {
    const sql = `SELECT scope_key AS scopeKey FROM managed_worktree_bindings WHERE worktree_id = ? LIMIT ${maxBindings}`
    return this.#database.all<{ scopeKey: string }>(sql, worktreeId).map(({ scopeKey }) => scopeKey)
  }

  unbind(scopeKey: string): void {
    this.#database.run('DELETE FROM managed_worktree_bindings WHERE scope_key = ?', scopeKey)
  }

  /** Reserves the place of one new worktree until the allocation expires. */
  allocate(allocation: Omit<StoredAllocation, 'consumedBy'>): void {
    const { identity, ...fields } = allocationSchema.parse({ ...allocation, consumedBy: null })
    insertRow(this.#database, 'worktree_allocations', {
      ...fields,
      identityJson: JSON.stringify(identity),
      createdAt: now(),
    })
  }

  allocation(id: string): StoredAllocation | undefined {
    return this.#allocation('id = ?', id)
  }

  /** For a folder that another computer prepares only while the worktree is made. */
  setAllocationIdentity(id: string, identity: ManagedIdentity): void {
    updateRow(this.#database, 'worktree_allocations', id, {
      identityJson: JSON.stringify(ManagedIdentitySchema.parse(identity)),
    })
  }

  allocationForTree(worktreeId: string): StoredAllocation | undefined {
    return this.#allocation('consumed_by = ?', worktreeId)
  }

  /** Uses the allocation up, so that of two creations with the same one only the first succeeds. */
  create(worktree: NewWorktree, allocationId: string): void {
    const { sourceIdentity, identity, ...fields } = NewWorktreeSchema.parse(worktree)
    this.#database.transaction(() => {
      const consumed = this.#database.run(
        'UPDATE worktree_allocations SET consumed_by = ? WHERE id = ? AND consumed_by IS NULL AND expires_at > ?',
        fields.id,
        allocationId,
        now(),
      )
      if (consumed === 0) throw new Error('worktree_allocation_stale')
      insertRow(this.#database, 'managed_worktrees', {
        ...fields,
        sourceIdentityJson: JSON.stringify(sourceIdentity),
        identityJson: json(identity),
      })
    })
  }

  /** Succeeds only for the version that the caller decided on. */
  update(
    id: string,
    expectedVersion: number,
    { state, head, identity }: { state: ManagedWorktreeState; head: string | null; identity: WorktreeIdentity | null },
  ): StoredWorktree {
    return this.#database.transaction(() => {
      const row = this.#database.get<Row>(
        `UPDATE managed_worktrees SET state = ?, head = ?, identity_json = ?, version = version + 1, updated_at = ?
        WHERE id = ? AND version = ? RETURNING ${worktreeColumns}`,
        state,
        head,
        json(identity),
        now(),
        id,
        expectedVersion,
      )
      if (!row) throw new Error('worktree_stale')
      return parseWorktree(row)
    })
  }

  /** Written before a Git operation starts: one that stays like this may have been cut off. */
  intent(operationId: string, worktreeId: string, kind: string, expected: unknown): void {
    const at = now()
    const operation = { id: operationId, worktreeId, kind, state: 'intent', expectedJson: json(expected) ?? 'null' }
    insertRow(this.#database, 'managed_git_operations', { ...operation, createdAt: at, updatedAt: at })
  }

  operation(id: string): GitOperation | undefined {
    return this.#database.get<GitOperation>(
      `SELECT ${columns('worktreeId', 'kind', 'state')}, expected_json AS expected, observed_json AS observed
      FROM managed_git_operations WHERE id = ?`,
      id,
    )
  }

  settle(operationId: string, state: string, observed?: unknown): void {
    updateRow(this.#database, 'managed_git_operations', operationId, {
      state,
      observedJson: json(observed) ?? 'null',
      updatedAt: now(),
    })
  }

  get #database() {
    return this.#store.database
  }

  #all(where: string, ...values: SqlValue[]): StoredWorktree[] {
    return this.#database
      .all<Row>(`SELECT ${worktreeColumns} FROM managed_worktrees WHERE ${where}`, ...values)
      .map(parseWorktree)
  }

  #listed(where: string, ...values: SqlValue[]): ListedWorktree[] {
    const rows = this.#database.all<Row>(
      `SELECT ${worktreeColumns}, ${columnsOf('workspace', ...ownerSchema.keyof().options)} FROM managed_worktrees
      LEFT JOIN group_member_workspaces AS workspace ON workspace.worktree_id = managed_worktrees.id WHERE ${where}`,
      ...values,
    )
    return rows.map(({ taskId, integrationPath, groupId, sourceConversationId, ...row }) => ({
      ...parseWorktree(row),
      ...(taskId !== null && ownerSchema.parse({ taskId, integrationPath, groupId, sourceConversationId })),
    }))
  }

  #allocation(where: string, value: string): StoredAllocation | undefined {
    const fields = columns('id', 'botId', 'scopeKey', 'parentPath', 'identityJson', 'expiresAt', 'consumedBy')
    const row = this.#database.get<Row>(`SELECT ${fields} FROM worktree_allocations WHERE ${where}`, value)
    if (!row) return undefined
    const { identityJson, ...allocation } = row
    return allocationSchema.parse({ ...allocation, identity: parseJson(identityJson) })
  }
}

const scopeValues = ({ sourcePath, botId, groupId, topicId }: WorktreeScope): SqlValue[] => [
  sourcePath,
  botId,
  groupId ?? null,
  topicId ?? null,
]
