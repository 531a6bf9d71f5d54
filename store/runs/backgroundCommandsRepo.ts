/*
 * Stores background commands in SQLite, from the insert as running to the end and the later
 * removal. A command goes in through `insert`, gets its processes from `setProcesses`, and is
 * closed by `finish`. When a restart leaves its stop uncertain, it stays on record with its
 * processes until `confirmStopped` settles it, and only then can `prune` remove it. Reads build
 * their SQL from a shared column list and pass each row through `commandSchema`, while paging also
 * works out where a command was started.
 */
import * as z from 'zod'

import { IdSchema } from '#contract/common/id.ts'
import { maxLength } from '#contract/common/maxLength.ts'
import { cutText } from '#contract/common/text.ts'
import {
  type BackgroundCommandRecord,
  BackgroundCommandStatusSchema,
  type BackgroundStopReason,
  BackgroundStopReasonSchema,
} from '#contract/execution/backgroundCommand.ts'

import type { SqlValue } from '../base/database.ts'
import { refuse } from '../base/errors.ts'
import { limited } from '../base/page.ts'
import { columnsOf, insertRow, now, readJson, type Row, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'

/**
 * Used in both directions: `insert` and the reads parse with it, and its keys make up the selected
 * columns. A new field therefore needs a matching column in the table. Keys it doesn't know are
 * dropped, which lets `page` select extra columns.
 */
const commandSchema = z.object({
  id: IdSchema,
  botId: IdSchema,
  conversationId: IdSchema.nullable(),
  groupId: IdSchema.nullable(),
  runId: IdSchema,
  toolCallId: z.string(),
  /** To be shown: shortened and without secrets. */
  command: z.string(),
  logPath: z.string(),
  status: BackgroundCommandStatusSchema,
  /** A reason that is no longer known reads as none. */
  stopReason: BackgroundStopReasonSchema.nullable().catch(null),
  exitCode: z.int().nullable(),
  startedAt: z.string(),
  endedAt: z.string().nullable(),
})
export type StoredBackgroundCommand = z.infer<typeof commandSchema>
type NewBackgroundCommand = Omit<StoredBackgroundCommand, 'status' | 'stopReason' | 'exitCode' | 'endedAt'>

const maxProcesses = 512
const processesSchema = z
  .array(z.strictObject({ pid: z.int().positive(), started: z.string().check(maxLength(100)) }))
  .max(maxProcesses)
export interface CommandProcesses {
  /** The process group; 0 when there is none. */
  group: number
  /** With the start of each, since the system gives a number again. */
  processes: z.infer<typeof processesSchema>
}
type CommandWithProcesses = StoredBackgroundCommand & CommandProcesses

/**
 * The filters given are combined with AND. `before` is the id of the last command already seen,
 * not a time, while `from` is a time and includes that moment.
 */
export interface CommandQuery {
  state: 'running' | 'ended'
  ids?: readonly string[]
  botId?: string
  groupId?: string
  from?: string
  before?: string
  limit?: number
}
export type PlacedCommand = StoredBackgroundCommand & Pick<BackgroundCommandRecord, 'place'>

const maxAgeMs = 30 * 86_400_000
const maxRecovered = 500
const maxIds = 32
const maxPlaceLength = 200

const commandColumns = columnsOf('background_commands', ...commandSchema.keyof().options)
/**
 * Names its column without a table, so it suits queries on background_commands alone, not the
 * joined one in `page`.
 */
const isUnverified = "stop_reason = 'restart_unverified'"

/**
 * Commands that outlive the tool call that started them. Ended ones are kept for 30 days, so the table stays small. What a
 * restart couldn't be sure to have stopped keeps its processes and its topic busy until that is certain.
 */
export class BackgroundCommandsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  insert(command: NewBackgroundCommand): void {
    // The fixed values come after the spread, so each command starts out as running and without an
    // end, whatever the object passed in carries.
    const row = commandSchema.parse({ ...command, status: 'running', stopReason: null, exitCode: null, endedAt: null })
    insertRow(this.#database, 'background_commands', row)
  }

  get(id: string): StoredBackgroundCommand | undefined {
    return this.#all('id = ?', id)[0]
  }

  /**
   * A command whose stop is unverified counts as busy too, since its processes may still be at
   * work in the conversation.
   */
  conversationBusy(conversationId: string): boolean {
    const sql = `SELECT 1 FROM background_commands WHERE conversation_id = ? AND (status = 'running' OR ${isUnverified}) LIMIT 1`
    return this.#database.get(sql, IdSchema.parse(conversationId)) !== undefined
  }

  /** The running ones first, then the latest. */
  list(botId: string, limit = 50, conversationId?: string): StoredBackgroundCommand[] {
    // In SQLite the comparison gives 1 or 0, so DESC puts the running commands first. Those have
    // no end and are ordered by their start; the id settles equal times.
    return this.#all(
      `bot_id = ?1 AND (?2 IS NULL OR conversation_id = ?2)
      ORDER BY status = 'running' DESC, coalesce(ended_at, started_at) DESC, id DESC LIMIT ?3`,
      botId,
      conversationId ?? null,
      limited(limit, 50),
    )
  }

  /** Commands of all Bots with the place where each was started, newest first. */
  page({ state, ids, botId, groupId, from, before, limit = 50 }: CommandQuery): PlacedCommand[] {
    const isRunning = state === 'running'
    // The same column serves the `from` filter, the cursor and the sorting. If they differed,
    // pages would skip or repeat commands.
    const time = `background_commands.${isRunning ? 'started_at' : 'ended_at'}`
    const conditions = [`background_commands.status ${isRunning ? '=' : '<>'} 'running'`]
    const values: SqlValue[] = []
    // Adds a condition together with its values, so that the positional placeholders and the bound
    // values stay in the same order.
    const restrict = (condition: string, ...bound: SqlValue[]): void => {
      conditions.push(condition)
      values.push(...bound)
    }
    if (ids) {
      // Ids beyond the first 32 are ignored without an error. An empty list still adds the
      // condition and so matches nothing.
      const known = ids.slice(0, maxIds).map((id) => IdSchema.parse(id))
      restrict('background_commands.id IN (SELECT value FROM json_each(?))', JSON.stringify(known))
    }
    if (botId !== undefined) restrict('background_commands.bot_id = ?', IdSchema.parse(botId))
    if (groupId !== undefined) restrict('background_commands.group_id = ?', IdSchema.parse(groupId))
    if (from !== undefined) restrict(`${time} >= ?`, from)
    // Compares time and id as a pair, in step with the sorting. After a cursor at day 3 with id b,
    // the command of day 3 with id a follows, then those of day 2, but not day 3 with id c.
    if (before !== undefined) restrict(`(${time}, background_commands.id) < (?, ?)`, this.#cursorTime(time, before, groupId), before)

    // Left joins keep commands that have no conversation or group. The task title comes from a
    // subquery limited to one row, so a command can't appear twice when several tasks share a
    // thread.
    const rows = this.#database.all<Row>(
      `SELECT ${commandColumns}, topic.kind AS placeKind, topic.title AS topicTitle, groups.name AS groupName,
        (SELECT title FROM group_tasks WHERE thread_conversation_id = topic.id LIMIT 1) AS taskTitle
      FROM background_commands
      LEFT JOIN conversations AS topic ON topic.id = background_commands.conversation_id
      LEFT JOIN groups ON groups.id = background_commands.group_id
      WHERE ${conditions.join(' AND ')} ORDER BY ${time} DESC, background_commands.id DESC LIMIT ?`,
      ...values,
      limited(limit, 100),
    )
    return rows.map((row) => ({ ...commandSchema.parse(row), place: placeOf(row) }))
  }

  /** What an earlier process left running. */
  running(): CommandWithProcesses[] {
    // At most 500 come back at a time. Once these are finished they no longer match, so another
    // call reaches the rest.
    return this.#withProcesses(`status = 'running' LIMIT ${maxRecovered}`)
  }

  setProcesses(id: string, { group, processes }: CommandProcesses): void {
    // Cutting first means that a list longer than 512 is shortened rather than refused. A bad
    // entry among those kept still throws, before the row is touched.
    const known = processesSchema.parse(processes.slice(0, maxProcesses))
    updateRow(this.#database, 'background_commands', id, { processGroup: group, processes: JSON.stringify(known) })
  }

  /** The first end counts. */
  finish(
    id: string,
    { status, stopReason, exitCode }: Pick<StoredBackgroundCommand, 'exitCode'> & {
      status: Exclude<StoredBackgroundCommand['status'], 'running'>
      stopReason: BackgroundStopReason | null
    },
    at = now(),
  ): void {
    // The condition on the status makes a second end a no-op. The processes are kept only for an
    // unverified stop; with any other reason, or null, the CASE falls to ELSE and empties the
    // list.
    this.#database.run(
      `UPDATE background_commands SET status = ?1, stop_reason = ?2, exit_code = ?3, ended_at = ?4,
        processes = CASE ?2 WHEN 'restart_unverified' THEN processes ELSE '[]' END
      WHERE id = ?5 AND status = 'running'`,
      status,
      stopReason,
      exitCode,
      at,
      id,
    )
  }

  /** A run goes on with what came of these commands. */
  continued(ids: readonly string[], runId: string): void {
    // A row that clashes with a stored one is skipped, so the earlier entry stays.
    for (const jobId of ids) insertRow(this.#database, 'background_completion_runs', { jobId, runId }, 'ON CONFLICT DO NOTHING')
  }

  /** By command, the run that went on with it. */
  continuations(ids: readonly string[]): ReadonlyMap<string, string> {
    // The ids travel as one JSON parameter, so the statement is the same for any number of them.
    // Commands that no run went on with are missing from the map.
    const sql = 'SELECT job_id AS id, run_id AS runId FROM background_completion_runs WHERE job_id IN (SELECT value FROM json_each(?))'
    return new Map(this.#database.all<{ id: string; runId: string }>(sql, JSON.stringify(ids)).map(({ id, runId }) => [id, runId]))
  }

  hasUnverified(): boolean {
    return this.#database.get(`SELECT 1 FROM background_commands WHERE ${isUnverified} LIMIT 1`) !== undefined
  }

  /** Those whose stop is uncertain, in the order of their ids. */
  unverified(after = ''): CommandWithProcesses[] {
    // Sorting by id makes the last id of one batch the cursor for the next, even when commands of
    // the earlier batch have been confirmed meanwhile.
    return this.#withProcesses(`${isUnverified} AND id > ? ORDER BY id LIMIT ${maxRecovered}`, after)
  }

  confirmStopped(id: string): void {
    // Touches only a stop that is still unverified, so other reasons can't be overwritten. From
    // here on the conversation is free and `prune` may take the row.
    this.#database.run(`UPDATE background_commands SET stop_reason = 'restart', processes = '[]' WHERE id = ? AND ${isUnverified}`, id)
  }

  /** Removes what is too old to be shown; `at` is the present in milliseconds. */
  prune(at = Date.now()): void {
    // IS NOT matters for commands that ended without a stop reason: `<>` with NULL gives NULL, and
    // they would never be removed. The times are compared as text, which works because ISO times
    // in UTC sort by date.
    this.#database.run(
      "DELETE FROM background_commands WHERE status <> 'running' AND stop_reason IS NOT 'restart_unverified' AND ended_at < ?",
      new Date(at - maxAgeMs).toISOString(),
    )
  }

  get #database() {
    return this.#store.database
  }

  /**
   * The text of `where` goes into the SQL as it is and may carry its own ORDER BY and LIMIT.
   * Callers build it from fixed text and hand over outside values as parameters.
   */
  #all(where: string, ...values: SqlValue[]): StoredBackgroundCommand[] {
    const sql = `SELECT ${commandColumns} FROM background_commands WHERE ${where}`
    return this.#database.all<Row>(sql, ...values).map((row) => commandSchema.parse(row))
  }

  #withProcesses(where: string, ...values: SqlValue[]): CommandWithProcesses[] {
    const sql = `SELECT ${commandColumns}, process_group AS processGroup, processes FROM background_commands WHERE ${where}`
    // The two process columns are taken out and converted apart from the rest. Where `readJson`
    // yields nothing, the list is empty, so one bad column doesn't hide the command.
    return this.#database.all<Row>(sql, ...values).map(({ processGroup, processes, ...row }) => ({
      ...commandSchema.parse(row),
      group: Number(processGroup),
      processes: readJson(processesSchema, processes) ?? [],
    }))
  }

  /**
   * Looks up where the cursor stands in the column that `page` sorts by. With a group given, the
   * command must belong to it.
   */
  #cursorTime(time: string, id: string, groupId?: string): string {
    const row = this.#database.get<{ time: string | null }>(
      `SELECT ${time} AS time FROM background_commands WHERE id = ?1 AND (?2 IS NULL OR group_id = ?2)`,
      IdSchema.parse(id),
      groupId ?? null,
    )
    // Refuses both an unknown command and one without a time, such as a running command used as a
    // cursor among the ended ones.
    return row?.time ?? refuse('Unknown background cursor')
  }
}

/**
 * Turns the joined columns into a place. A group shows its name before the topic's title, and a
 * thread shows its task's title first; an empty text falls through to the next choice. Without a
 * conversation, or with another kind, there is no place.
 */
function placeOf({ placeKind, topicTitle, groupName, taskTitle }: Row): PlacedCommand['place'] {
  // A missing group has to stay null here, because `shortened` would turn it into an empty text.
  const group = groupName == null ? null : shortened(groupName)
  const title = shortened(topicTitle)
  if (placeKind === 'dm') return { kind: 'topic', title, groupName: group }
  if (placeKind === 'group') return { kind: 'group', title: group || title, groupName: group }
  if (placeKind === 'thread') return { kind: 'thread', title: shortened(taskTitle) || title, groupName: group }
  return null
}

const shortened = (text: Row[string] | undefined): string => cutText(String(text ?? ''), maxPlaceLength)
