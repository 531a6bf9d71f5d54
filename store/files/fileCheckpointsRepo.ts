import {
  type CheckpointCapture,
  CheckpointCaptureSchema,
  type FileCheckpoint,
  FileCheckpointSchema,
  type FileRestore,
  FileRestoreSchema,
} from '#contract/changes/checkpoint.ts'
import { IdSchema } from '#contract/common/id.ts'

import { workThrough } from '../base/boundedStep.ts'
import type { SqlValue } from '../base/database.ts'
import { insertedBefore } from '../base/insertionOrder.ts'
import { type ManagedIdentity, ManagedIdentitySchema } from '../base/managedIdentity.ts'
import { columns, insertRow, now, parseJson, type Row, updateRow } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { bytesOfImages } from './checkpointImage.ts'
import { type CheckpointItems, maxItems, readItems, saveItems } from './checkpointItems.ts'

export interface CheckpointHead extends Omit<FileCheckpoint, 'items'> {
  /** Names the place whose changes the checkpoint belongs to, in the caller's own form. */
  scopeKey: string
  /** Which folder the root was when the checkpoint was taken. */
  identity: ManagedIdentity
}

export type StoredCheckpoint = CheckpointHead & CheckpointItems

type RestoreItem = FileRestore['items'][number]

const headSchema = FileCheckpointSchema.omit({ items: true })
const headColumns = `${columns(...headSchema.keyof().options, 'scopeKey')}, identity_json AS identity`
const restoreColumns = columns(...FileRestoreSchema.omit({ items: true }).keyof().options)

const maxExpired = 200

/** A restore that isn't settled may still need what the checkpoint holds. */
const hasOpenRestore = `EXISTS (SELECT 1 FROM file_restore_operations
  WHERE checkpoint_id = file_checkpoints.id AND state IN ('intent', 'running', 'interrupted'))`

/** What a missing reason means. */
const usualReasons: Partial<Record<string, RestoreItem['reason']>> = {
  conflict: 'file_changed',
  interrupted: 'recovery_interrupted',
}

/** The files that runs changed, as they were before and after, and the journal of every restore. */
export class FileCheckpointsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  create(checkpoint: StoredCheckpoint): void {
    const { identity, items, images, ...head } = checkpoint
    this.#database.transaction(() => {
      insertRow(this.#database, 'file_checkpoints', { ...head, identityJson: JSON.stringify(identity) })
      saveItems(this.#database, head.id, { items, images })
    })
  }

  /** Adds files to the one checkpoint that a run has for a root. A file that is there already keeps its first version. */
  merge(checkpoint: StoredCheckpoint): void {
    this.#database.transaction(() => {
      const stored = this.#head('run_id = ? AND root = ?', checkpoint.runId, checkpoint.root)
      if (!stored) return this.create(checkpoint)
      if (!isSamePlace(stored, checkpoint)) throw new Error('checkpoint_identity_changed')
      // Its first versions are gone: what it would take for them now is what the run had made of the files.
      if (stored.state === 'expired') throw new Error('checkpoint_stale')
      saveItems(this.#database, stored.id, checkpoint)
      this.#database.run(
        `UPDATE file_checkpoints SET version = version + 1,
          state = iif(EXISTS (SELECT 1 FROM file_checkpoint_items WHERE checkpoint_id = ?1 AND reason IS NOT NULL), 'partial', 'available'),
          truncated = truncated OR ?2 OR (SELECT count(*) > ${maxItems} FROM file_checkpoint_items WHERE checkpoint_id = ?1)
        WHERE id = ?1`,
        stored.id,
        Number(checkpoint.truncated),
      )
    })
  }

  get(id: string): StoredCheckpoint | undefined {
    return this.#whole(this.#head('id = ?', id))
  }

  forRun(runId: string, root: string): StoredCheckpoint | undefined {
    return this.#whole(this.#head('run_id = ? AND root = ?', runId, root))
  }

  /** Those of one place, of one Bot or of all, newest first; one more than the limit tells that others follow. */
  list(
    { botId, scopeKey, root }: Pick<CheckpointHead, 'scopeKey' | 'root'> & { botId: string | null },
    limit: number,
    before: string | null = null,
  ): CheckpointHead[] {
    return this.#heads(
      `scope_key = ?1 AND root = ?2 AND (?3 IS NULL OR bot_id = ?3) AND ${insertedBefore('file_checkpoints', '?4')}
      ORDER BY rowid DESC LIMIT ?5`,
      scopeKey,
      root,
      botId,
      before,
      limit + 1,
    )
  }

  /** How many files are kept of a folder. */
  projectItems({ device, inode }: Pick<ManagedIdentity, 'device' | 'inode'>): number {
    const row = this.#database.get<{ count: number }>(
      `SELECT count(*) AS count FROM file_checkpoints JOIN file_checkpoint_items ON checkpoint_id = file_checkpoints.id
      WHERE state <> 'expired' AND identity_json ->> '$.device' = ? AND identity_json ->> '$.inode' = ?`,
      device,
      inode,
    )
    return row?.count ?? 0
  }

  imageBytes({ images }: Pick<StoredCheckpoint, 'images'>): number {
    return bytesOfImages(images.values())
  }

  /** The bytes that all checkpoints hold, each blob counted once for each checkpoint. */
  reservedBytes(): number {
    const sql = "SELECT sum(image_bytes) AS bytes FROM file_checkpoints WHERE state <> 'expired'"
    return this.#database.get<{ bytes: number | null }>(sql)?.bytes ?? 0
  }

  /**
   * Lets go of what old checkpoints hold, as many as a short step allows; they stay as history. None are left when nothing
   * comes back.
   */
  expireBefore(cutoff: string, activeRunIds: ReadonlySet<string>): { id: string; botId: string }[] {
    const old = this.#database.all<{ id: string; botId: string; runId: string }>(
      `SELECT ${columns('id', 'botId', 'runId')} FROM file_checkpoints
      WHERE state <> 'expired' AND created_at < ? AND NOT ${hasOpenRestore} ORDER BY created_at LIMIT ${maxExpired}`,
      cutoff,
    )
    const idle = old.filter(({ runId }) => !activeRunIds.has(runId))
    const expired = this.#database.transaction(() => workThrough(idle, ({ id }) => this.#expire(id)))
    return idle.slice(0, expired).map(({ id, botId }) => ({ id, botId }))
  }

  /** Whether anything still refers to what files held before and after a run. With its conversation, a run is forgotten. */
  needsVersions(runId: string): boolean {
    const row = this.#database.get<{ isNeeded: number }>(
      `SELECT EXISTS (SELECT 1 FROM runs WHERE id = ?1) AND (EXISTS (SELECT 1 FROM run_file_changes WHERE run_id = ?1)
        OR EXISTS (SELECT 1 FROM file_checkpoints WHERE run_id = ?1 AND state <> 'expired')) AS isNeeded`,
      runId,
    )
    return row?.isNeeded === 1
  }

  /** The files that a restore has brought back. */
  restoredPaths(id: string): Set<string> {
    return this.#restored('file_checkpoints.id = ?', id)
  }

  restoredRunPaths(runId: string): Set<string> {
    return this.#restored('file_checkpoints.run_id = ?', runId)
  }

  /** Whether the run called a tool that writes files, so that a missing checkpoint means something. */
  hasWriteToolEvidence(runId: string): boolean {
    const row = this.#database.get(
      `SELECT 1 FROM messages JOIN tool_calls ON tool_calls.message_id = messages.id
      WHERE messages.run_id = ? AND tool IN ('write_file', 'edit_file') AND tool_calls.status IN ('done', 'error', 'aborted') LIMIT 1`,
      IdSchema.parse(runId),
    )
    return row !== undefined
  }

  /** What the run's reply tells about its checkpoint. */
  capture(runId: string): CheckpointCapture | undefined {
    const stored = this.#reply(runId)?.capture
    return stored ? CheckpointCaptureSchema.parse(JSON.parse(stored)) : undefined
  }

  /** The first capture stays. */
  saveCapture(runId: string, capture: CheckpointCapture): void {
    this.#database.transaction(() => {
      const reply = this.#reply(runId)
      if (!reply?.finishedAt) throw new Error('Checkpoint run is not finished')
      if (reply.capture) return
      this.#database.run(
        "UPDATE messages SET usage = json_set(coalesce(usage, '{}'), '$.fileCheckpoint', json(?)), updated_at = ? WHERE id = ?",
        JSON.stringify(CheckpointCaptureSchema.parse(capture)),
        now(),
        reply.id,
      )
    })
  }

  /** Records a restore before it touches any file, so that one that is cut off can be taken up again. */
  intent({ items, ...restore }: FileRestore): void {
    this.#database.transaction(() => {
      const checkpoint = this.#head('id = ?', restore.checkpointId)
      if (!checkpoint || checkpoint.state === 'expired') throw new Error('checkpoint_stale')
      insertRow(this.#database, 'file_restore_operations', restore)
      for (const item of items) insertRow(this.#database, 'file_restore_items', { restoreId: restore.id, ...item })
    })
  }

  item(restoreId: string, itemId: string, state: RestoreItem['state'], reason: RestoreItem['reason'] = null): void {
    const sql = 'UPDATE file_restore_items SET state = ?, reason = ? WHERE restore_id = ? AND item_id = ?'
    this.#database.run(sql, state, reason, restoreId, itemId)
  }

  /** For a restore that ended without reaching all of its files. */
  finishPending(restoreId: string): void {
    this.#database.run(
      "UPDATE file_restore_items SET state = 'interrupted' WHERE restore_id = ? AND state = 'pending'",
      restoreId,
    )
  }

  settle(restoreId: string, state: FileRestore['state']): void {
    updateRow(this.#database, 'file_restore_operations', restoreId, { state, updatedAt: now() })
  }

  restore(id: string): FileRestore | undefined {
    return this.#restores('id = ?', id)[0]
  }

  /** Newest first; one more than the limit tells that others follow. */
  restores(checkpointId: string, limit: number, before: string | null = null): FileRestore[] {
    const where = `checkpoint_id = ?1 AND ${insertedBefore('file_restore_operations', '?2')} ORDER BY rowid DESC LIMIT ?3`
    return this.#restores(where, checkpointId, before, limit + 1)
  }

  get #database() {
    return this.#store.database
  }

  #heads(where: string, ...values: SqlValue[]): CheckpointHead[] {
    return this.#database
      .all<Row>(`SELECT ${headColumns} FROM file_checkpoints WHERE ${where}`, ...values)
      .map(parseHead)
  }

  #head(where: string, ...values: SqlValue[]): CheckpointHead | undefined {
    return this.#heads(where, ...values)[0]
  }

  #whole(head: CheckpointHead | undefined): StoredCheckpoint | undefined {
    return head && { ...head, ...readItems(this.#database, head.id) }
  }

  #expire(id: string): void {
    const emptied = "before_json = NULL, after_json = NULL, reason = 'snapshot_missing'"
    this.#database.run(`UPDATE file_checkpoint_items SET ${emptied} WHERE checkpoint_id = ?`, id)
    this.#database.run(
      "UPDATE file_checkpoints SET state = 'expired', version = version + 1, image_bytes = 0 WHERE id = ?",
      id,
    )
  }

  #restored(where: string, id: string): Set<string> {
    const rows = this.#database.all<{ path: string }>(
      `SELECT DISTINCT path FROM file_checkpoints JOIN file_checkpoint_items AS item ON item.checkpoint_id = file_checkpoints.id
      WHERE ${where} AND EXISTS (SELECT 1 FROM file_restore_items WHERE item_id = item.id AND state = 'restored') LIMIT ${maxItems}`,
      IdSchema.parse(id),
    )
    return new Set(rows.map(({ path }) => path))
  }

  #reply(runId: string): { id: string; finishedAt: string | null; capture: string | null } | undefined {
    return this.#database.get(
      `SELECT messages.id, finished_at AS finishedAt, usage -> '$.fileCheckpoint' AS capture
      FROM runs JOIN messages ON messages.id = runs.message_id WHERE runs.id = ?`,
      runId,
    )
  }

  #restores(where: string, ...values: SqlValue[]): FileRestore[] {
    const rows = this.#database.all<Row & { id: string }>(
      `SELECT ${restoreColumns} FROM file_restore_operations WHERE ${where}`,
      ...values,
    )
    return rows.map((row) => {
      const items = this.#database.all<{ itemId: string; state: string; reason: string | null }>(
        `SELECT item_id AS itemId, state, reason FROM file_restore_items WHERE restore_id = ? ORDER BY item_id LIMIT ${maxItems}`,
        row.id,
      )
      return FileRestoreSchema.parse({
        ...row,
        items: items.map((item) => ({ ...item, reason: item.reason ?? usualReasons[item.state] ?? null })),
      })
    })
  }
}

function parseHead({ scopeKey, identity, truncated, ...row }: Row): CheckpointHead {
  return {
    ...headSchema.parse({ ...row, truncated: truncated === 1 }),
    scopeKey: String(scopeKey),
    identity: ManagedIdentitySchema.parse(parseJson(identity)),
  }
}

const isSamePlace = (a: CheckpointHead, b: CheckpointHead): boolean =>
  a.botId === b.botId &&
  a.scopeKey === b.scopeKey &&
  a.identity.device === b.identity.device &&
  a.identity.inode === b.identity.inode
