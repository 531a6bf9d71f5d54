import { randomUUID } from 'node:crypto'

import * as z from 'zod'

import { RunFileChangeKindSchema } from '#contract/changes/fileChange.ts'
import { DigestSchema } from '#contract/common/digest.ts'
import { IdSchema } from '#contract/common/id.ts'
import { datetime } from '#contract/common/time.ts'

import { workThrough } from '../base/boundedStep.ts'
import { columns, insertRow, now, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'

/** The most changes that are recorded for one run. */
export const RUN_FILE_CHANGE_LIMIT = 2000

const contentRef = DigestSchema.nullable()
const mode = z.int().min(0).max(0o777).nullable()

const changeSchema = z.strictObject({
  /** The folder that was worked in. */
  root: z.string().min(1),
  path: z.string().min(1),
  kind: RunFileChangeKindSchema,
  /** Names the stored content before the change; null when there was none, or none was kept. */
  beforeRef: contentRef,
  afterRef: contentRef,
  beforeMode: mode,
  afterMode: mode,
  /** Which folder the root was at that time. */
  rootDevice: z.string().nullable(),
  rootInode: z.string().nullable(),
})
export type FileChange = z.infer<typeof changeSchema>

const rowSchema = changeSchema.extend({ id: IdSchema, runId: IdSchema, botId: IdSchema, createdAt: datetime })

type Optional = 'beforeMode' | 'afterMode' | 'rootDevice' | 'rootInode'
export type NewFileChange = { id?: string; runId: string; botId: string } & Omit<FileChange, Optional> &
  Partial<Pick<FileChange, Optional>> & {
    /** When it happened, for what is recorded later. */
    createdAt?: string
  }

export interface ChangesTarget {
  groupId?: string
  conversationId?: string
  botId: string
}

export interface ExpiredRun {
  runId: string
  botId: string
}

const maxRunsOfWrites = 50
const changeColumns = columns(...changeSchema.keyof().options)

/** Every change that a run made to a file, by a file tool or as it was seen after a command. */
export class RunFileChangesRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** False once the run has reached its limit; the change is then not recorded. */
  record(change: NewFileChange): boolean {
    const row = rowSchema.parse({
      beforeMode: null,
      afterMode: null,
      rootDevice: null,
      rootInode: null,
      id: randomUUID(),
      createdAt: now(),
      ...change,
    })
    const recorded = this.#database.get<{ count: number }>(
      'SELECT count(*) AS count FROM run_file_changes WHERE run_id = ?',
      row.runId,
    )
    if (recorded && recorded.count >= RUN_FILE_CHANGE_LIMIT) return false
    return insertRow(this.#database, 'run_file_changes', row)
  }

  /** For a change that was recorded ahead and then failed. */
  withdraw(id: string): void {
    this.#database.run('DELETE FROM run_file_changes WHERE id = ?', id)
  }

  paths(runId: string): Set<string> {
    const sql = `SELECT DISTINCT path FROM run_file_changes WHERE run_id = ? LIMIT ${RUN_FILE_CHANGE_LIMIT}`
    return new Set(this.#database.all<{ path: string }>(sql, IdSchema.parse(runId)).map(({ path }) => path))
  }

  /**
   * When these runs last wrote each file, the latest first. A file seen changed after a command counts as written, since a
   * script writes in no other way.
   */
  lastWrites(runIds: readonly string[]): { root: string; path: string; at: string }[] {
    const ids = IdSchema.array().parse(runIds).slice(0, maxRunsOfWrites)
    return this.#database.all(
      `SELECT root, path, max(created_at) AS at FROM run_file_changes
      WHERE run_id IN (SELECT value FROM json_each(?)) AND (kind = 'command' OR kind IN ('add', 'modify') AND after_ref IS NOT NULL)
      GROUP BY root, path ORDER BY at DESC LIMIT ${RUN_FILE_CHANGE_LIMIT}`,
      JSON.stringify(ids),
    )
  }

  botOf(runId: string): string | undefined {
    const sql = 'SELECT bot_id AS botId FROM run_file_changes WHERE run_id = ? LIMIT 1'
    return this.#database.get<{ botId: string }>(sql, IdSchema.parse(runId))?.botId
  }

  /** What the run did to each path as a whole, in the order of the paths. */
  summarize(runId: string): FileChange[] {
    const rows = this.#database.all<Row>(
      `SELECT ${changeColumns} FROM run_file_changes WHERE run_id = ? ORDER BY created_at, rowid LIMIT ${RUN_FILE_CHANGE_LIMIT}`,
      IdSchema.parse(runId),
    )
    const byPath = new Map<string, FileChange>()
    for (const change of rows.map((row) => changeSchema.parse(row))) {
      const earlier = byPath.get(change.path)
      byPath.set(change.path, earlier ? netChange(earlier, change) : change)
    }
    return [...byPath.values()].sort((a, b) => (a.path < b.path ? -1 : 1))
  }

  /** The run that last changed a file in the group, in the topic, or anywhere that the Bot works alone. */
  latestRun({ groupId, conversationId, botId }: ChangesTarget): string | undefined {
    if (groupId !== undefined) return this.#latestOf('group_id = ?', groupId)
    if (conversationId !== undefined) return this.#latestOf('conversation_id = ? AND group_id IS NULL', conversationId)
    return this.#latestOf('bot_id = ? AND group_id IS NULL', botId)
  }

  /**
   * Forgets runs whose newest change is older, as many as a short step allows, and names them, so that their stored
   * contents can go too. None are left when nothing comes back.
   */
  expire(cutoff: string, limit = 500): ExpiredRun[] {
    const expired: ExpiredRun[] = []
    workThrough(this.#old(cutoff, limit), (run) => {
      this.#database.run('DELETE FROM run_file_changes WHERE run_id = ?', run.runId)
      expired.push(run)
    })
    return expired
  }

  get #database() {
    return this.#store.database
  }

  /** Each is looked for once the one before it is gone, so the search begins at the oldest change and ends there. */
  *#old(cutoff: string, limit: number): Iterable<ExpiredRun> {
    for (let count = 0; count < limit; count++) {
      const run = this.#database.get<ExpiredRun>(
        `SELECT run_id AS runId, bot_id AS botId FROM run_file_changes AS change
        WHERE created_at < ?1 AND NOT EXISTS (SELECT 1 FROM run_file_changes WHERE run_id = change.run_id AND created_at >= ?1)
        ORDER BY created_at LIMIT 1`,
        cutoff,
      )
      if (!run) return
      yield run
    }
  }

  #latestOf(where: string, scopeId: string | undefined): string | undefined {
    return this.#database.get<{ id: string }>(
      `SELECT id FROM runs WHERE ${where} AND files_changed_at IS NOT NULL ORDER BY files_changed_at DESC LIMIT 1`,
      IdSchema.parse(scopeId),
    )?.id
  }
}

/** Two changes of one file as one. A command's observation gives way to what a file tool recorded. */
function netChange(earlier: FileChange, later: FileChange): FileChange {
  const sameRoot = later.rootDevice === earlier.rootDevice && later.rootInode === earlier.rootInode
  const net = sameRoot ? earlier : { ...earlier, rootDevice: null, rootInode: null }
  if (later.kind === 'command') return net
  const { afterRef, afterMode } = later
  if (earlier.kind === 'command') {
    const { kind, beforeRef, beforeMode } = later
    return { ...net, kind, beforeRef, beforeMode, afterRef, afterMode }
  }
  // What the run itself added stays its addition, whatever it did to it afterwards.
  const kind = earlier.kind === 'add' ? 'add' : later.kind === 'delete' ? 'delete' : 'modify'
  return { ...net, kind, afterRef, afterMode }
}
