/*
 * Publishes the outcome of a finished group task as one message in the group's topic, with
 * `group_task_results` telling which message that is. Publishing first links the result and then
 * adds the files of the thread. Linking returns the recorded result, adopts a fitting message or
 * inserts a new one, and in each case copies facts about questions and images from a source reply.
 * Those image facts are copied only if the target already shows the images, so attachments have to
 * be linked before.
 */
import type { Message } from '#contract/chat/message.ts'
import { recordedFacts } from '#contract/chat/usage.ts'
import { UserQuestionPauseSchema } from '#contract/execution/question.ts'
import { ImageDeliverySchema } from '#contract/images/delivery.ts'
import { ImageGenerationResultsSchema } from '#contract/images/generation.ts'

import { refuse } from '../base/errors.ts'
import { now } from '../base/rows.ts'
import type { Store } from '../store.ts'

/**
 * Counts only replies that have files, so plain replies in a long thread don't use it up.
 */
const maxThreadMessages = 50

interface Task {
  id: string
  groupId: string
  assigneeId: string
  threadId: string
  summary: string | null
}

export interface ResultOptions {
  /** The message in the group's topic that is to become the result. */
  sourceId?: string
  /** The source's text gives way to the result's. */
  replaceContent?: boolean
  /** In place of the task's summary. */
  text?: string
  /** The reply whose attachments belong to the result; null for none, the task's last reply when absent. */
  attachmentSourceId?: string | null
}

/** Carries what a member achieved in a task's thread into the group's main topic. Each task has one result there. */
export class TaskResultsRepo {
  readonly #store: Store

  constructor(store: Store) {
    this.#store = store
  }

  hasTaskResult(taskId: string): boolean {
    return this.resultId(taskId) !== undefined
  }

  /** The message in the group's topic that holds the task's result. */
  resultId(taskId: string): string | undefined {
    return this.#database.get<{ id: string }>('SELECT message_id AS id FROM group_task_results WHERE task_id = ?', taskId)?.id
  }

  hasResultMessage(messageId: string): boolean {
    return this.#database.get('SELECT 1 FROM group_task_results WHERE message_id = ?', messageId) !== undefined
  }

  /** The assignee's final answer in the task's thread. */
  taskReplySource(taskId: string): { messageId: string; text: string } | undefined {
    // A `taskReply` counts only when it is a JSON string: with content 'second' and taskReply 'the
    // answer' the text is 'the answer', while a number there leaves 'second'. The content must not
    // be empty even when `taskReply` replaces it. Among replies with equal times the row inserted
    // last wins.
    return this.#database.get<{ messageId: string; text: string }>(
      `SELECT message.id AS messageId,
        iif(json_type(message.usage, '$.taskReply') = 'text', message.usage ->> '$.taskReply', message.content) AS text
      FROM group_tasks AS task
      JOIN messages AS message ON message.conversation_id = task.thread_conversation_id AND message.bot_id = task.assignee_bot_id
      JOIN runs ON runs.id = message.run_id
      WHERE task.id = ? AND message.role = 'assistant' AND message.status = 'done' AND message.content <> '' AND text <> ''
        AND runs.task_id = task.id AND runs.group_id = task.group_id AND runs.bot_id = task.assignee_bot_id
        AND runs.conversation_id = message.conversation_id AND runs.status = 'done' AND runs.stop_reason = 'stop'
      ORDER BY message.created_at DESC, message.rowid DESC LIMIT 1`,
      taskId,
    )
  }

  taskReply(taskId: string): string | undefined {
    return this.taskReplySource(taskId)?.text
  }

  /** The task's result in the group's main topic, with the files of its thread; publishing again changes no text. */
  publishTaskResult(taskId: string, options: ResultOptions = {}): Message {
    // The outer transaction holds both steps together, so that no result is left behind without
    // the files of its thread.
    return this.#database.transaction(() => {
      const { id } = this.linkTaskResult(taskId, options)
      this.linkThreadFiles(taskId, id)
      // Read again, as the message that linking returned was read before the thread's files were
      // added.
      return this.#message(id)
    })
  }

  /** The same without the thread's files. */
  linkTaskResult(taskId: string, { sourceId, replaceContent = false, text, attachmentSourceId }: ResultOptions = {}): Message {
    return this.#database.transaction(() => {
      // Comes first, so a recorded result too is returned only while the task is done.
      const { task, topicId } = this.#finishedTask(taskId)
      const existing = this.resultId(taskId)
      // A repeated call keeps the message's text whatever the options say. Facts that the source
      // reply has recorded since the first call can still reach it.
      if (existing !== undefined) {
        this.copyDeliveryMetadata(attachmentSourceId ?? sourceId ?? this.#attachmentSource(task), existing)
        return this.#message(existing)
      }
      // An empty `text` counts as given and isn't replaced by the summary; a task without a
      // summary gives an empty result.
      const content = text ?? task.summary ?? ''
      // A named source keeps its own attachments, so no other reply is consulted. Otherwise an
      // absent option means the task's last reply, and null means no attachments at all.
      const attachments = sourceId ? undefined : attachmentSourceId === undefined ? this.#attachmentSource(task) : (attachmentSourceId ?? undefined)
      const reused = this.#reusable(task, topicId, content, { sourceId, replaceContent, attachments })
      if (!reused) {
        // This branch writes no row to `group_task_results` itself, unlike the one below; it
        // relies on the insert with `taskResult` to record the link.
        const result = this.#store.messages.insert({
          conversationId: topicId,
          botId: task.assigneeId,
          role: 'assistant',
          content,
          status: 'done',
          taskResult: { taskId, threadId: task.threadId },
        })
        // Must come before the metadata is copied, which checks the images that the result shows.
        if (attachments) this.#store.attachments.link(attachments, result.id)
        this.copyDeliveryMetadata(attachments, result.id)
        return this.#message(result.id)
      }
      // A task id that the message already carries stays. The flag is bound as 0 or 1 for the
      // CASE: with 0 the old text remains and only the time of the update changes.
      this.#database.run(
        `UPDATE messages SET task_result_id = coalesce(task_result_id, ?), content = CASE WHEN ? THEN ? ELSE content END, updated_at = ?
        WHERE id = ?`,
        taskId,
        Number(replaceContent),
        content,
        now(),
        reused,
      )
      // The values go by position, task first and message second, so they depend on the column
      // order of the table.
      this.#database.run('INSERT INTO group_task_results VALUES (?, ?)', taskId, reused)
      // With a named source this is the reused message itself, and the copy ends at once.
      // Otherwise the facts come from the reply in the thread.
      this.copyDeliveryMetadata(attachments ?? sourceId, reused)
      return this.#message(reused)
    })
  }

  /** Shows the files of the assignee's replies on another message, oldest first, until that one is full. */
  linkThreadFiles(taskId: string, targetId: string): void {
    // Replies count whatever their status or run, whether they own their files or only link to
    // them. The target is left out, so it is never linked to itself.
    const replies = this.#database.all<{ id: string }>(
      `SELECT messages.id FROM group_tasks AS task
      JOIN messages ON messages.conversation_id = task.thread_conversation_id AND messages.bot_id = task.assignee_bot_id
      WHERE task.id = ? AND messages.role = 'assistant' AND messages.id <> ? AND (
        EXISTS (SELECT 1 FROM attachments WHERE message_id = messages.id)
        OR EXISTS (SELECT 1 FROM message_attachment_links WHERE message_id = messages.id))
      ORDER BY messages.rowid LIMIT ?`,
      taskId,
      targetId,
      maxThreadMessages,
    )
    for (const { id } of replies) {
      // The first refusal ends the loop; later replies aren't tried.
      if (!this.#store.attachments.tryLink(id, targetId)) return
    }
  }

  /** Copies what a reply recorded about its question and its images, as far as the target shows those images. */
  copyDeliveryMetadata(sourceId: string | undefined, targetId: string): void {
    if (sourceId === undefined || sourceId === targetId) return
    // Has conditions of its own and comes before the image checks, so a question is passed on even
    // when no image facts are.
    this.copyQuestion(sourceId, targetId)
    const { messages } = this.#store
    const [source, target] = [messages.get(sourceId), messages.get(targetId)]
    if (!source || !target || source.botId !== target.botId) return

    const facts = recordedFacts(source)
    // What the target shows at this moment decides which facts below may be copied.
    const images = new Set(target.attachments?.filter(({ kind }) => kind === 'image').map(({ id }) => id))
    const copied: Record<string, Message['usage']> = {}
    const delivery = ImageDeliverySchema.safeParse(facts.imageDelivery).data
    // One missing image is enough to leave the delivery out: with A and B in the workspace list
    // and only A on the target, nothing is copied. An empty list passes.
    if (delivery?.workspace.every(({ attachmentId }) => images.has(attachmentId))) copied.imageDelivery = facts.imageDelivery ?? null
    const results = ImageGenerationResultsSchema.safeParse(facts.imageResults).data
    // Failed items add no ids, so results that hold nothing but failures pass the check below and
    // are copied too.
    const resultIds = results?.items.flatMap((item) =>
      item.status === 'success' ? [item.attachmentId, ...(item.additionalAttachmentIds ?? [])] : [],
    )
    if (resultIds?.every((id) => images.has(id))) {
      copied.imageResults = facts.imageResults ?? null
      copied.imageGeneration = true
    }
    if (Object.keys(copied).length === 0) return

    // The run is named as the source of the images only if it ended normally and this very message
    // is its reply in the same conversation.
    const run = facts.imageGeneration === true && source.runId ? this.#store.runs.get(source.runId) : undefined
    const completed = run?.status === 'done' && run.stopReason === 'stop'
    if (completed && run.botId === source.botId && run.messageId === source.id && run.conversationId === source.conversationId) {
      copied.imageArtifactSourceRunId = run.id
    }
    messages.record(targetId, copied)
  }

  /** Passes a question that waits in a thread on to a message of the topic above it. */
  copyQuestion(sourceId: string, targetId: string): void {
    const { messages, topics } = this.#store
    const [source, target] = [messages.get(sourceId), messages.get(targetId)]
    if (!source || !target || source.botId !== target.botId) return
    const [thread, topic] = [topics.get(source.conversationId), topics.get(target.conversationId)]
    // The source has to lie in a thread directly below the target's topic, and both in the same
    // group. Two messages of one topic fail here, as do those of unrelated conversations.
    if (!thread?.groupId || topic?.kind !== 'group' || thread.threadOf !== topic.id || thread.groupId !== topic.groupId) return
    const pause = UserQuestionPauseSchema.safeParse(recordedFacts(source).executionPause).data
    // A pause that names a source is itself a copy. Passing it on would make a chain, while
    // `questionCopies` finds only direct copies of a message.
    if (!pause || pause.sourceMessageId) return
    messages.record(targetId, { executionPause: { ...pause, sourceMessageId: source.id } })
  }

  /** The messages that show a question of a thread in the topic above it, and wait for the answer with it. */
  questionCopies(sourceId: string): string[] {
    // `json_extract` gives NULL for a missing answer and for a JSON null alike, so a copy counts
    // as waiting in both cases and drops out once an answer is stored.
    return this.#database.all<{ id: string }>(
      `SELECT id FROM messages WHERE json_extract(usage, '$.executionPause') IS NOT NULL AND json_extract(usage, '$.executionPause.answer') IS NULL
        AND json_extract(usage, '$.executionPause.sourceMessageId') = ?`,
      sourceId,
    ).map(({ id }) => id)
  }

  get #database() {
    return this.#store.database
  }

  #message(id: string): Message {
    return this.#store.messages.get(id) ?? refuse('Wrong task result identity')
  }

  #finishedTask(taskId: string): { task: Task; topicId: string } {
    // The joins also demand that the thread hangs below a group topic of the task's own group. A
    // misplaced thread therefore ends in the same refusal as an unknown or unfinished task.
    const row = this.#database.get<Task & { topicId: string }>(
      `SELECT task.id, task.group_id AS groupId, assignee_bot_id AS assigneeId, thread_conversation_id AS threadId, summary,
        topic.id AS topicId
      FROM group_tasks AS task
      JOIN conversations AS thread ON thread.id = task.thread_conversation_id
      JOIN conversations AS topic ON topic.id = thread.thread_of AND topic.kind = 'group' AND topic.group_id = task.group_id
      WHERE task.id = ? AND task.status = 'done'`,
      taskId,
    )
    if (!row) refuse('Wrong task result identity')
    return { task: row, topicId: row.topicId }
  }

  /** The reply that ended the task, or else that of its newest run. */
  #attachmentSource({ id, assigneeId, threadId }: Task): string | undefined {
    // Without a row, or with a null in it, the search below goes by the task instead of the run.
    const finishedBy = this.#database.get<{ runId: string | null }>(
      'SELECT finished_run_id AS runId FROM group_task_origins WHERE task_id = ?',
      id,
    )?.runId
    // The column in the condition changes together with the bound id: `runs.id` with the finishing
    // run, `runs.task_id` with the task. A finishing run without a fitting reply gives undefined;
    // other runs aren't tried then. A reply that is still streaming counts here, unlike in
    // `taskReplySource`.
    return this.#database.get<{ id: string }>(
      `SELECT messages.id FROM runs JOIN messages ON messages.id = runs.message_id
      WHERE ${finishedBy ? 'runs.id' : 'runs.task_id'} = ? AND messages.conversation_id = ? AND messages.bot_id = ?
        AND messages.role = 'assistant' AND messages.status IN ('done', 'streaming')
      ORDER BY runs.created_at DESC, runs.rowid DESC LIMIT 1`,
      finishedBy ?? id,
      threadId,
      assigneeId,
    )?.id
  }

  /** A message that already says what the result says, with the same attachments. */
  #reusable(
    { assigneeId }: Task,
    topicId: string,
    text: string,
    { sourceId, replaceContent, attachments }: { sourceId?: string; replaceContent: boolean; attachments?: string },
  ): string | undefined {
    // A named source either fits or is refused; the search by text below never stands in for it.
    // One that is still streaming fits only when its text is to be replaced.
    if (sourceId !== undefined) {
      const source = this.#store.messages.get(sourceId)
      const ended = source?.status === 'done' || (replaceContent && source?.status === 'streaming')
      const fits = source?.conversationId === topicId && source.botId === assigneeId && source.role === 'assistant' && ended
      return fits ? sourceId : refuse('Wrong task result source')
    }
    // Only the newest message with exactly this text is considered, even if an older one had the
    // right files.
    const same = this.#database.get<{ id: string }>(
      `SELECT id FROM messages
      WHERE conversation_id = ? AND bot_id = ? AND role = 'assistant' AND status = 'done' AND content = ?
      ORDER BY created_at DESC, id DESC LIMIT 1`,
      topicId,
      assigneeId,
      text,
    )?.id
    if (same === undefined) return undefined
    const shown = this.#store.attachments.forMessages(attachments === undefined ? [same] : [same, attachments])
    // Sorted, so that order doesn't matter: b, a and a, b both become 'a,b'. No source and a
    // message without files both give an empty list, and so match each other.
    const ids = (messageId: string | undefined): string[] => (messageId && shown.get(messageId)?.map(({ id }) => id).toSorted()) || []
    return ids(same).join() === ids(attachments).join() ? same : undefined
  }
}
