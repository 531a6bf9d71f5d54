/*
 * Keeps a record for each run that makes images, and lets later runs show or save those images on
 * the strength of it. `capture` inserts the record while the run is at work; `markGenerated` then
 * stamps it with the time of success, or `releaseUncommitted` deletes it. `resolveSource` reads
 * the record to decide what an actor may use, and `link` goes through it before it changes a
 * reply. Saving to disk is guarded by a claim in the same row, and receipts are kept by functions
 * that get the same store. Methods that check first and write afterwards do both in one
 * transaction.
 */
import type { Message } from '#contract/chat/message.ts'
import { recordedFacts } from '#contract/chat/usage.ts'
import { IdSchema } from '#contract/common/id.ts'
import { MAX_GENERATED_IMAGES } from '#contract/images/generation.ts'
import { canonicalImageModelId } from '#contract/images/model.ts'

import { refuse } from '../base/errors.ts'
import { insertRow, now } from '../base/rows.ts'
import { unfinished } from '../runs/runRow.ts'
import type { Store } from '../store.ts'
import {
  type ImageArtifact,
  type ImageArtifactModel,
  ImageArtifactModelSchema,
  type ImageArtifactReceipt,
  type ImageArtifactTarget,
  ImageArtifactTargetSchema,
  type ImageSource,
} from './imageArtifact.ts'
import { imageArtifactFingerprint } from './imageArtifactFingerprint.ts'
import { getReceipt, putReceipt, type ReceiptIdentity, receiptIdentity } from './imageReceipts.ts'
import { findImageSource, imageIds, isActiveImageBot } from './imageSource.ts'
import { type ImageActor, type ResolvedImages, resolveArtifactSource } from './resolveArtifactSource.ts'

/** Generated images: who may use them again, who is saving them, and where they were saved. */
export class ImageArtifactsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  /** Records, while a run makes images, where they come from. */
  capture(target: ImageArtifactTarget, model: ImageArtifactModel): ImageArtifact {
    // Both are parsed before the transaction, and the parsed values are the ones compared, stored
    // and returned, so a malformed target or model never reaches the database.
    const captured = { target: ImageArtifactTargetSchema.parse(target), model: ImageArtifactModelSchema.parse(model) }
    const { source } = captured.target
    return this.#database.transaction(() => {
      const stored = this.get(source.runId)
      // A stored record answers before the state of the run is looked at, so repeating a capture
      // works even after the run has ended. A different target or model is refused and never
      // replaces the first.
      if (stored) {
        // Sorted members make `{a: 1, b: 2}` and `{b: 2, a: 1}` equal; a plain comparison of the
        // JSON would call them a conflict.
        const same =
          imageArtifactFingerprint([stored.target, stored.model]) ===
          imageArtifactFingerprint([captured.target, captured.model])
        return same ? stored : refuse('image_artifact_conflict')
      }
      const found = findImageSource(this.#store, source)
      const generating = found?.run.status === 'running' && found.reply.status === 'streaming'
      if (!generating || !this.#isModelOf(source, captured.model)) refuse('image_artifact_source_invalid')
      const createdAt = now()
      // The three ids stand in columns of their own besides being part of the target's JSON. No
      // time of success is written, which is what `releaseUncommitted` looks for.
      insertRow(this.#database, 'image_artifacts', {
        sourceRunId: source.runId,
        sourceMessageId: source.messageId,
        sourceBotId: source.botId,
        target: JSON.stringify(captured.target),
        model: JSON.stringify(captured.model),
        createdAt,
      })
      return { ...captured, createdAt }
    })
  }

  get(sourceRunId: string): ImageArtifact | undefined {
    const row = this.#database.get<{ target: string; model: string; createdAt: string; generatedAt: string | null }>(
      `SELECT target, model, created_at AS createdAt, generation_succeeded_at AS generatedAt FROM image_artifacts
      WHERE source_run_id = ?`,
      IdSchema.parse(sourceRunId),
    )
    // The stored JSON goes through the schemas again, so a row that no longer fits them throws
    // here. A null time of success becomes an absent `generatedAt`, which callers test for.
    return (
      row && {
        target: ImageArtifactTargetSchema.parse(JSON.parse(row.target)),
        model: ImageArtifactModelSchema.parse(JSON.parse(row.model)),
        createdAt: row.createdAt,
        ...(row.generatedAt !== null && { generatedAt: row.generatedAt }),
      }
    )
  }

  /** Forgets a run whose generation didn't succeed. */
  releaseUncommitted(sourceRunId: string): void {
    // The null test protects a generation that was marked. For such a run, and for an unknown one,
    // the call does nothing.
    const sql = 'DELETE FROM image_artifacts WHERE source_run_id = ? AND generation_succeeded_at IS NULL'
    this.#database.run(sql, IdSchema.parse(sourceRunId))
  }

  /** The reply has its images; from now on they may be used. */
  markGenerated(sourceRunId: string): void {
    this.#database.transaction(() => {
      const artifact = this.get(sourceRunId)
      const found = artifact && findImageSource(this.#store, artifact.target.source)
      // The reply is checked before the early return below, so even a repeated mark is refused if
      // the reply no longer has its images.
      if (!found || !this.#hasImagesOf(found.reply, artifact)) refuse('image_artifact_generation_invalid')
      // Keeps the first time of success, and lets a repeated mark pass after the run has ended.
      // Just the first mark needs the run and its reply to be under way.
      if (artifact.generatedAt !== undefined) return
      const { run, reply } = found
      if (run.status !== 'running' || reply.status !== 'streaming') refuse('image_artifact_generation_invalid')
      this.#database.run(
        'UPDATE image_artifacts SET generation_succeeded_at = ? WHERE source_run_id = ?',
        now(),
        sourceRunId,
      )
      // The reply gets the id of the run in the same transaction, so the stamp and this reference
      // appear together or not at all.
      this.#store.messages.record(reply.id, { imageArtifactSourceRunId: sourceRunId })
    })
  }

  /** The images of a run as far as the actor may use them; refused otherwise. */
  resolveSource(sourceRunId: string, actor: ImageActor, attachmentIds?: readonly string[]): ResolvedImages {
    return resolveArtifactSource(
      this.#store,
      this.get(sourceRunId) ?? refuse('image_artifact_missing'),
      actor,
      attachmentIds,
    )
  }

  /** The other replies of the group that show the same images, in the order of their ids. */
  deliveryAliases(sourceRunId: string, before?: string, limit = MAX_GENERATED_IMAGES): Message[] {
    // Fractions, zero and numbers above the maximum are refused, not clamped.
    if (!Number.isInteger(limit) || limit < 1 || limit > MAX_GENERATED_IMAGES) refuse('image_alias_limit')
    // Ids greater than this one are returned, so the last id of one page gives the next page.
    const after = before === undefined ? '' : IdSchema.parse(before)
    const source = this.get(sourceRunId)?.target.source
    // An unknown run and one outside a group both give an empty list; there is no group to search.
    if (!source?.groupId) return []
    const reply = this.#store.messages.get(source.messageId)
    if (reply?.runId !== sourceRunId || reply.botId !== source.botId) refuse('image_artifact_source_invalid')
    const images = imageIds(reply)
    if (images.length > MAX_GENERATED_IMAGES) return []
    // `DISTINCT` is needed because a message showing three of the images matches three times, and
    // would use up three places of the limit. `json_each` turns the list of ids into rows, so one
    // parameter holds them all.
    const aliases = this.#database.all<{ id: string }>(
      `SELECT DISTINCT messages.id FROM message_attachment_links AS link
      JOIN messages ON messages.id = link.message_id
      JOIN conversations AS topic ON topic.id = messages.conversation_id
      WHERE link.attachment_id IN (SELECT value FROM json_each(?)) AND topic.group_id = ?
        AND messages.role = 'assistant' AND messages.status = 'done' AND messages.id > ?
      ORDER BY messages.id LIMIT ?`,
      JSON.stringify(images),
      source.groupId,
      after,
      limit,
    )
    return aliases.flatMap(({ id }) => this.#store.messages.get(id) ?? [])
  }

  /** Shows images on a reply that is being written. */
  link(sourceRunId: string, targetMessageId: string, attachmentIds?: readonly string[]): void {
    this.#database.transaction(() => {
      const target = this.#store.messages.get(IdSchema.parse(targetMessageId))
      const run = target?.runId ? this.#store.runs.get(target.runId) : undefined
      const topic = target && this.#store.topics.get(target.conversationId)
      const writing = target?.role === 'assistant' && target.status === 'streaming' && run?.status === 'running'
      // Run and reply must point at each other: a message that merely carries the id of a running
      // run isn't enough.
      const isReply = run?.messageId === target?.id && run?.botId === target?.botId && run?.conversationId === topic?.id
      if (!writing || !target.botId || !topic || !isReply) refuse('image_link_operation_invalid')

      // The actor is built from the target reply and its topic, not taken from the caller, so the
      // rights are those of the Bot whose reply will show the images.
      const { attachments } = this.resolveSource(
        sourceRunId,
        {
          botId: target.botId,
          conversationId: topic.id,
          ...(topic.groupId && { groupId: topic.groupId }),
          ...(topic.kind === 'thread' && { threadId: topic.id }),
        },
        attachmentIds,
      )
      // The run has null where the topic has no `groupId` at all; without `?? null` each reply
      // outside a group would be refused.
      if (run.groupId !== (topic.groupId ?? null)) refuse('image_link_operation_invalid')

      const shown = new Set(target.attachments?.map(({ id }) => id))
      // Images already on the reply are left out, which makes a repeated link harmless. With 49
      // shown and 3 asked for, of which 1 is there, 49 + 2 = 51 is what the limit is compared
      // with.
      const added = attachments.map(({ metadata }) => metadata.id).filter((id) => !shown.has(id))
      if (shown.size + added.length > MAX_GENERATED_IMAGES) refuse('image_link_limit')
      for (const id of added) {
        insertRow(this.#database, 'message_attachment_links', { messageId: target.id, attachmentId: id })
      }
    })
  }

  /** Makes the operation the only one that saves these images. A claim lasts no longer than the run that holds it. */
  tryClaim(sourceRunId: string, operationRunId: string): boolean {
    IdSchema.parse(operationRunId)
    return this.#database.transaction(() => {
      if (!this.get(sourceRunId)) refuse('image_artifact_missing')
      if (this.#store.runs.get(operationRunId)?.status !== 'running') refuse('image_save_operation_invalid')
      // One statement both tests and takes the claim. `NOT EXISTS` holds when nobody has claimed,
      // since no run has a null id, and when the holder's run is no longer unfinished. A holder
      // that is still at work blocks everyone, itself included: no row changes and the result is
      // false.
      const sql = `UPDATE image_artifacts SET saving_run_id = ? WHERE source_run_id = ?
        AND NOT EXISTS (SELECT 1 FROM runs WHERE runs.id = saving_run_id AND ${unfinished})`
      return this.#database.run(sql, operationRunId, sourceRunId) > 0
    })
  }

  release(sourceRunId: string, operationRunId: string): void {
    // The second condition limits this to the holder; a late release by an earlier one can't end
    // the claim of its successor.
    const sql = 'UPDATE image_artifacts SET saving_run_id = NULL WHERE source_run_id = ? AND saving_run_id = ?'
    this.#database.run(sql, sourceRunId, operationRunId)
  }

  /**
   * Undefined means that the image wasn't saved yet. A key that doesn't stand for a generated
   * image at its proper path throws instead.
   */
  receiptGet(key: string): ImageArtifactReceipt | undefined {
    return getReceipt(this.#store, key)
  }

  receiptPut(key: string, receipt: ImageArtifactReceipt): void {
    putReceipt(this.#store, key, receipt)
  }

  receiptIdentity(key: string): ReceiptIdentity {
    return receiptIdentity(this.#store, key)
  }

  get #database() {
    return this.#store.database
  }

  /** Whether the source's Bot makes images with this model, or with the one named as its own. */
  #isModelOf(
    { botId, conversationId, groupId, taskId }: ImageSource,
    { provider, id, botModel }: ImageArtifactModel,
  ): boolean {
    const bot = this.#store.bots.get(botId)
    if (!isActiveImageBot(bot)) return false
    // A model set for the topic or task goes before the Bot's own.
    const override = this.#store.topics.runModelOverride({ botId, conversationId, groupId, taskId })
    const used = override ?? { provider: bot.modelProvider, id: bot.modelId }
    // When the images came from another model, the Bot's own is what must agree, and the provider
    // and id of the other aren't compared.
    if (botModel) return used.provider === botModel.provider && used.id === botModel.id
    // The used id is brought to its canonical form before the comparison, so the captured id must
    // be canonical already. A Bot without a model id never matches.
    return used.provider === provider && used.id !== null && canonicalImageModelId(provider, used.id) === id
  }

  /** Whether the reply's own record of its images is right, and they all belong to it. */
  #hasImagesOf(reply: Message, { target: { source }, model }: ImageArtifact): boolean {
    const { imageGeneration, imageMode = model.mode, imageCount } = recordedFacts(reply)
    const images = imageIds(reply)
    // `every` is true for an empty list, so the count below has to demand at least one image.
    const areOwn = images.every((id) => {
      const image = this.#store.attachments.get(id)
      return image?.messageId === reply.id && image.botId === source.botId
    })
    // A recorded count must be exact: 2 recorded with 1 attached fails. Without one, the number of
    // attachments stands in for it.
    const isCounted =
      images.length > 0 && images.length <= MAX_GENERATED_IMAGES && (imageCount ?? images.length) === images.length
    return imageGeneration === true && imageMode === model.mode && isCounted && areOwn
  }
}
