import * as z from 'zod'

import { countSchema, IdSchema } from '#contract/common/id.ts'
import { datetime } from '#contract/common/time.ts'
import { type GroupMemberWorkspace, GroupMemberWorkspaceSchema } from '#contract/groups/group.ts'

import type { SqlValue } from '../base/database.ts'
import { limited } from '../base/page.ts'
import { columns, columnsOf, insertRow, now, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

const workspaceSchema = z.strictObject({
  taskId: IdSchema,
  sourceConversationId: IdSchema,
  groupId: IdSchema,
  botId: IdSchema,
  worktreeId: IdSchema,
  /** The folder whose repository takes in the work. */
  integrationPath: z.string(),
  /** The paired computer that holds the worktree; null for this one. */
  executionLocation: z.string().nullable().default(null),
  /** The revision of the group's folders that the workspace was made for. */
  workspaceRevision: countSchema,
  state: GroupMemberWorkspaceSchema.shape.state,
  errorCode: z.string().nullable(),
  runId: IdSchema.nullable(),
  updatedAt: datetime,
})
export type StoredMemberWorkspace = z.infer<typeof workspaceSchema>
export type NewMemberWorkspace = Omit<z.input<typeof workspaceSchema>, 'updatedAt'>

const workspaceColumns = columns(...workspaceSchema.keyof().options)

const maxOfGroup = 50
const maxPage = 200

/** Written as in the index of the workspaces that still need care. */
const isOpen = "state NOT IN ('integrated', 'removed')"

const ofActiveMembers = `group_id = ? AND EXISTS (
  SELECT 1 FROM group_members AS member
  WHERE member.group_id = workspace.group_id AND member.bot_id = workspace.bot_id AND member.left_at IS NULL)`
const openFirst = `ORDER BY workspace.state IN ('integrated', 'removed'), workspace.updated_at DESC LIMIT ${maxOfGroup}`

/** The worktrees in which members carry out a task each, and how far their integration has come. */
export class GroupMemberWorkspacesRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  get(taskId: string): StoredMemberWorkspace | undefined {
    return this.#all('WHERE task_id = ?', taskId)[0]
  }

  /** Those of active members, of the whole group or for the work of one topic. */
  list(groupId: string, sourceConversationId?: string): StoredMemberWorkspace[] {
    return sourceConversationId === undefined
      ? this.#all(`WHERE ${ofActiveMembers} ${openFirst}`, groupId)
      : this.#all(`WHERE ${ofActiveMembers} AND source_conversation_id = ? ${openFirst}`, groupId, sourceConversationId)
  }

  /** The same for one topic as the group shows them, without those whose worktree is gone. */
  views(groupId: string, sourceConversationId: string): GroupMemberWorkspace[] {
    return this.#database.all<GroupMemberWorkspace>(
      `SELECT ${columnsOf('workspace', 'taskId', 'sourceConversationId', 'botId', 'state', 'errorCode')},
        worktree.path, worktree.branch
      FROM group_member_workspaces AS workspace JOIN managed_worktrees AS worktree ON worktree.id = workspace.worktree_id
      WHERE ${ofActiveMembers} AND source_conversation_id = ? ${openFirst}`,
      groupId,
      sourceConversationId,
    )
  }

  /** Neither integrated nor removed, the longest untouched first. */
  open(limit = maxPage): StoredMemberWorkspace[] {
    return this.#all(`WHERE ${isOpen} ORDER BY updated_at LIMIT ?`, limited(limit, maxPage))
  }

  byIntegrationPath(path: string): StoredMemberWorkspace[] {
    return this.#all('WHERE integration_path = ? ORDER BY updated_at LIMIT ?', path, maxPage)
  }

  /** What a task's workspace belongs to and where it lies never changes. */
  save(workspace: NewMemberWorkspace): StoredMemberWorkspace {
    const row = workspaceSchema.parse({ ...workspace, updatedAt: now() })
    const changing = [
      'worktree_id',
      'integration_path',
      'workspace_revision',
      'state',
      'error_code',
      'run_id',
      'updated_at',
    ]
    const changes = changing.map((column) => `${column} = excluded.${column}`).join(', ')
    insertRow(this.#database, 'group_member_workspaces', row, `ON CONFLICT (task_id) DO UPDATE SET ${changes}`)
    return row
  }

  /** Hands the worktree that a stopped step worked in to the task that repeats it; false when it can't be taken over. */
  rekey(fromTaskId: string, toTaskId: string, worktreeId: string): boolean {
    const sql = `UPDATE group_member_workspaces SET task_id = ?, updated_at = ?
      WHERE task_id = ? AND worktree_id = ? AND state = 'working'`
    return this.#database.run(sql, toTaskId, now(), fromTaskId, worktreeId) > 0
  }

  /** At start-up: settles what an earlier process left under way. */
  interrupted(): void {
    const at = now()
    this.#database.run(
      `UPDATE group_member_workspaces AS workspace SET state = 'awaiting_integration', updated_at = ?
      WHERE ${isOpen} AND state = 'working'
        AND EXISTS (SELECT 1 FROM runs WHERE runs.id = workspace.run_id AND runs.status = 'done')
        AND EXISTS (SELECT 1 FROM group_tasks AS task WHERE task.id = workspace.task_id AND task.status = 'done')`,
      at,
    )
    this.#database.run(
      `UPDATE group_member_workspaces
      SET state = 'interrupted', error_code = 'group_workspace_interrupted', updated_at = ?
      WHERE ${isOpen} AND state IN ('preparing', 'integrating')`,
      at,
    )
  }

  get #database() {
    return this.#store.database
  }

  #all(rest: string, ...values: SqlValue[]): StoredMemberWorkspace[] {
    const sql = `SELECT ${workspaceColumns} FROM group_member_workspaces AS workspace ${rest}`
    return this.#database.all<Row>(sql, ...values).map((row) => workspaceSchema.parse(row))
  }
}
