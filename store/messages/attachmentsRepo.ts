import { type Attachment, AttachmentSchema } from '#contract/attachments/attachment.ts'
import { MAX_GENERATED_IMAGES } from '#contract/images/generation.ts'

import { refuse } from '../base/errors.ts'
import { columnsOf, defined, insertRow, now, type Row } from '../base/rows.ts'
import type { Store } from '../store.ts'
import { attachmentFiles } from './attachmentFiles.ts'
import { isStoredAttachmentPath } from './attachmentPath.ts'
import { passOnAttachments } from './passOnAttachments.ts'

export interface StoredAttachment {
  metadata: Attachment
  /** The message that owns it, not one that it is linked to. */
  messageId: string
  /** The Bot whose folder holds the bytes. */
  botId: string
  path: string
  textPath: string | null
}

export interface NewAttachment {
  messageId: string
  attachment: Attachment
  path: string
  textPath?: string | null
  /** Needed in a group, where the topic has no Bot of its own. */
  ownerBotId?: string
  sourceAttachmentId?: string
}

const metadataFields = ['id', 'kind', 'name', 'mimeType', 'size', 'width', 'height', 'truncated', 'sentPercent']
const attachmentColumns = `${columnsOf('attachments', ...metadataFields, 'path', 'textPath')},
  coalesce(owner_bot_id, owner.bot_id, topic.bot_id) AS botId`
const joined = `attachments
  JOIN messages AS owner ON owner.id = attachments.message_id
  JOIN conversations AS topic ON topic.id = owner.conversation_id`

/** Files and images of messages. A message also shows the ones linked to it, whose bytes another message owns. */
export class AttachmentsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  create({ messageId, attachment, path, textPath = null, ownerBotId, sourceAttachmentId }: NewAttachment): void {
    const topic = this.#topicOf(messageId)
    const botId = ownerBotId ?? topic?.botId
    if (!topic || !botId) refuse('Invalid attachment owner')
    if (topic.botId === null ? !this.#isMember(topic.groupId, botId) : topic.botId !== botId) refuse('Invalid attachment owner')
    if (!isStoredAttachmentPath(path, botId) || (textPath !== null && !isStoredAttachmentPath(textPath, botId))) {
      refuse('Invalid attachment path')
    }
    insertRow(this.#database, 'attachments', {
      ...AttachmentSchema.parse(attachment),
      truncated: attachment.truncated ?? false,
      messageId,
      path,
      textPath,
      createdAt: now(),
      ownerBotId: botId,
      sourceAttachmentId,
    })
  }

  get(id: string): StoredAttachment | undefined {
    const row = this.#database.get<Row>(
      `SELECT ${attachmentColumns}, attachments.message_id AS messageId FROM ${joined} WHERE attachments.id = ?`,
      id,
    )
    return row && parseAttachment(row)
  }

  groupId(id: string): string | undefined {
    return (
      this.#database.get<{ groupId: string | null }>(`SELECT topic.group_id AS groupId FROM ${joined} WHERE attachments.id = ?`, id)
        ?.groupId ?? undefined
    )
  }

  /** What each message shows: its own attachments first, then the linked ones. Messages without any are left out. */
  forMessages(messageIds: readonly string[]): Map<string, Attachment[]> {
    const result = new Map<string, Attachment[]>()
    if (messageIds.length === 0) return result
    const ids = JSON.stringify(messageIds)
    const own = this.#database.all<Row>(
      `SELECT ${attachmentColumns}, attachments.message_id AS messageId FROM ${joined}
      WHERE attachments.message_id IN (SELECT value FROM json_each(?)) ORDER BY attachments.rowid`,
      ids,
    )
    const linked = this.#database.all<Row>(
      `SELECT ${attachmentColumns}, link.message_id AS messageId
      FROM ${joined} JOIN message_attachment_links AS link ON link.attachment_id = attachments.id
      WHERE link.message_id IN (SELECT value FROM json_each(?)) ORDER BY attachments.rowid`,
      ids,
    )
    for (const { messageId, metadata } of [...own, ...linked].map(parseAttachment)) {
      const shown = result.get(messageId)
      if (shown) shown.push(metadata)
      else result.set(messageId, [metadata])
    }
    return result
  }

  /** Shows one reply's attachments on another of the same Bot in the same group. */
  link(sourceId: string, targetId: string): void {
    if (!this.#canLink(sourceId, targetId)) refuse('Invalid attachment link')
    if (!this.#link(sourceId, targetId)) refuse('Too many attachments')
  }

  /** The same where it is possible; false once the target has no room for them. */
  tryLink(sourceId: string, targetId: string): boolean {
    return !this.#canLink(sourceId, targetId) || this.#link(sourceId, targetId)
  }

  /** Shows the attachments of a message on the copy that retries it, in an ordinary topic of the same Bot. */
  linkRetry(sourceId: string, targetId: string): void {
    const [source, target] = [this.#topicOf(sourceId), this.#topicOf(targetId)]
    const ordinary = source?.ordinary && target?.ordinary
    if (!ordinary || source.botId !== target.botId || source.role !== target.role) refuse('Invalid retry attachment link')
    if (!this.#link(sourceId, targetId)) refuse('Too many attachments')
  }

  /**
   * Before a message is deleted: leaves its attachments to other messages that show them. The files of the rest go once the
   * deletion has committed.
   */
  removeFiles(messageId: string): void {
    passOnAttachments(this.#database, messageId)
    const rows = this.#database.all<Row>(
      `SELECT ${attachmentColumns}, attachments.message_id AS messageId FROM ${joined} WHERE attachments.message_id = ?`,
      messageId,
    )
    // A path that leads elsewhere is refused now, while the message can still stay.
    for (const { metadata, botId, path, textPath } of rows.map(parseAttachment)) {
      attachmentFiles(this.#store.dataFolder, { id: metadata.id, botId, path, textPath })
    }
    if (rows.length > 0) this.#store.removedFiles.deleteAfterCommit()
  }

  /** The same before whole topics are deleted; `topicIds` is a JSON list. */
  removeTopicFiles(topicIds: string): void {
    const messages = 'SELECT id FROM messages WHERE conversation_id IN (SELECT value FROM json_each(?))'
    // No attachment may pass to a message that is deleted, too.
    this.#database.run(`DELETE FROM message_attachment_links WHERE message_id IN (${messages})`, topicIds)
    const owners = `SELECT DISTINCT message_id AS id FROM attachments WHERE message_id IN (${messages})`
    for (const { id } of this.#database.all<{ id: string }>(owners, topicIds)) this.removeFiles(id)
  }

  get #database() {
    return this.#store.database
  }

  #canLink(sourceId: string, targetId: string): boolean {
    const [source, target] = [this.#topicOf(sourceId), this.#topicOf(targetId)]
    return (
      source?.role === 'assistant' &&
      target?.role === 'assistant' &&
      source.groupId !== null &&
      source.groupId === target.groupId &&
      source.speakerId === target.speakerId
    )
  }

  #link(sourceId: string, targetId: string): boolean {
    const shown = this.forMessages([sourceId, targetId])
    const onTarget = new Set(shown.get(targetId)?.map(({ id }) => id))
    const added = (shown.get(sourceId) ?? []).filter(({ id }) => !onTarget.has(id))
    if (onTarget.size + added.length > MAX_GENERATED_IMAGES) return false
    for (const { id } of added) {
      this.#database.run('INSERT INTO message_attachment_links VALUES (?, ?) ON CONFLICT DO NOTHING', targetId, id)
    }
    return true
  }

  #topicOf(messageId: string) {
    return this.#database.get<{
      role: string
      speakerId: string | null
      botId: string | null
      groupId: string | null
      ordinary: number
    }>(
      `SELECT role, messages.bot_id AS speakerId, topic.bot_id AS botId, group_id AS groupId,
        kind = 'dm' AND internal_task_id IS NULL AND routine_id IS NULL AS ordinary
      FROM messages JOIN conversations AS topic ON topic.id = conversation_id WHERE messages.id = ?`,
      messageId,
    )
  }

  #isMember(groupId: string | null, botId: string): boolean {
    const where = 'group_id = ? AND bot_id = ? AND left_at IS NULL'
    return this.#database.get(`SELECT 1 FROM group_members WHERE ${where}`, groupId, botId) !== undefined
  }
}

function parseAttachment({ messageId, botId, path, textPath, ...metadata }: Row): StoredAttachment {
  return {
    metadata: AttachmentSchema.parse(
      defined({
        ...metadata,
        width: metadata.width ?? undefined,
        height: metadata.height ?? undefined,
        truncated: metadata.truncated === 1,
        sentPercent: metadata.sentPercent ?? undefined,
      }),
    ),
    messageId: String(messageId),
    botId: String(botId),
    path: String(path),
    textPath: textPath == null ? null : String(textPath),
  }
}
