/*
 * Decides whether a Bot may use images that a run generated, and returns their stored attachments
 * along with the reply. The checks go from the origin of the images to the state of their run,
 * then to the place of the one who asks, and last to the single attachments. The first that fails
 * ends the call through `refuse` with a code of its own, so later steps can rely on the earlier
 * ones. Images of a group take the path through its members, threads and tasks; others take the
 * short one for direct topics.
 */
import type { Message } from '#contract/chat/message.ts'
import { recordedFact } from '#contract/chat/usage.ts'
import type { Group } from '#contract/groups/group.ts'
import type { GroupTask } from '#contract/groups/task.ts'
import { MAX_GENERATED_IMAGES } from '#contract/images/generation.ts'
import type { Conversation } from '#contract/topics/conversation.ts'

import { refuse } from '../base/errors.ts'
import type { StoredAttachment } from '../messages/attachmentsRepo.ts'
import type { Store } from '../store.ts'
import type { ImageArtifact, ImageSource } from './imageArtifact.ts'
import { findImageSource, imageIds, isActiveImageBot } from './imageSource.ts'

/** The Bot that wants to use images, and where. */
export interface ImageActor {
  botId: string
  conversationId: string
  runId?: string
  groupId?: string
  threadId?: string
}

export interface ResolvedImages {
  artifact: ImageArtifact
  /** The reply that the images were made for. */
  message: Message
  attachments: StoredAttachment[]
}

/** Proves that images are genuine, finished and visible to who asks for them; without `requested`, all of the reply. */
export function resolveArtifactSource(
  store: Store,
  artifact: ImageArtifact,
  actor: ImageActor,
  requested?: readonly string[],
): ResolvedImages {
  const { source } = artifact.target
  const found = findImageSource(store, source)
  const topic = activeTopic(store, source.conversationId)
  const actorTopic = activeTopic(store, actor.conversationId)
  const actorBot = store.bots.get(actor.botId)
  // Three things must agree: the artifact has a generation time, its source matches a stored run
  // and reply, and the reply has the fact recorded as exactly true.
  const genuine = artifact.generatedAt !== undefined && found && recordedFact(found.reply, 'imageGeneration') === true
  // The Bot that made the images must be an active image Bot; the one that asks may be of another
  // category, but not archived.
  if (
    !genuine ||
    !isActiveImageBot(store.bots.get(source.botId)) ||
    !actorBot ||
    actorBot.archivedAt ||
    !topic ||
    !actorTopic
  ) {
    refuse('image_artifact_source_invalid')
  }

  const { run, reply } = found
  // While the reply still streams, its images are open to the very run that makes them and to no
  // other.
  const sameRun =
    actor.runId === source.runId && actor.botId === source.botId && actor.conversationId === source.conversationId
  const generating = sameRun && run.status === 'running' && reply.status === 'streaming'
  // A run that is done but stopped for a reason other than 'stop' doesn't count as finished.
  const finished = run.status === 'done' && run.stopReason === 'stop' && reply.status === 'done'
  // The images were there before the run failed.
  const failedLater = (run.status === 'error' || run.status === 'aborted') && reply.status !== 'streaming'
  if (!generating && !finished && !failedLater) refuse('image_artifact_not_published')

  const visibleTo = { source, topic, actor, actorTopic }
  // `shared` is undefined both without a group and when the group hides the images, so the next
  // line has to ask for the group again.
  const shared = source.groupId === undefined ? undefined : sharedGroup(store, source.groupId, visibleTo)
  if (source.groupId === undefined ? !isOwnTopic(visibleTo) : !shared) refuse('image_artifact_not_visible')

  const shown = imageIds(reply)
  const ids = requested ?? shown
  // A repeated id is refused, not merged: ['a', 'a'] makes a set of 1, which is less than 2. An
  // empty list fails too, also when it comes from a reply without images.
  if (ids.length === 0 || ids.length > MAX_GENERATED_IMAGES || new Set(ids).size < ids.length) {
    refuse('image_artifact_attachments_invalid')
  }
  // Images made in a task's thread must have been carried into the main topic first. The run that
  // is still making them is exempt.
  const published = shared?.task && !generating ? publishedImages(store, shared.group, shared.task) : undefined
  const attachments = ids.map((id) => {
    // An id that the reply doesn't show leaves this undefined; its `messageId` then differs from
    // the reply's id, so the next check refuses it as well.
    const attachment = shown.includes(id) ? store.attachments.get(id) : undefined
    if (attachment?.messageId !== reply.id || attachment.botId !== source.botId) {
      refuse('image_artifact_attachments_invalid')
    }
    if (published && !published.has(id)) refuse('image_artifact_not_published')
    return attachment
  })
  return { artifact, message: reply, attachments }
}

interface Viewing {
  source: ImageSource
  topic: Conversation
  actor: ImageActor
  actorTopic: Conversation
}

/**
 * A missing topic and an archived one both come out as undefined, so callers need a single check.
 */
function activeTopic(store: Store, id: string): Conversation | undefined {
  const topic = store.topics.get(id)
  return topic?.archivedAt ? undefined : topic
}

/** Outside groups a Bot uses only its own images, in any of its own topics. */
function isOwnTopic({ source, topic, actor, actorTopic }: Viewing): boolean {
  // The caller has already made sure that the source names no group; this rules out the remaining
  // signs of one.
  const isDirect = source.threadId === undefined && source.taskId === undefined && actor.groupId === undefined
  const isOwn = ({ kind, botId }: Conversation): boolean => kind === 'dm' && botId === source.botId
  return isDirect && actor.botId === source.botId && isOwn(topic) && isOwn(actorTopic)
}

/** The group in which the actor sees the images, and the task that they were made for in a thread. */
function sharedGroup(
  store: Store,
  groupId: string,
  { source, topic, actor, actorTopic }: Viewing,
): { group: Group; task?: GroupTask } | undefined {
  const group = store.groups.get(groupId)
  if (!group || actor.groupId !== groupId) return undefined
  // Each topic must fit the thread named beside it, so a thread can't be claimed for a topic that
  // isn't it.
  if (!isPlaceOf(group, topic, source.threadId) || !isPlaceOf(group, actorTopic, actor.threadId)) return undefined
  // Both Bots must be members now, also the one that made the images earlier.
  if (![source.botId, actor.botId].every((id) => group.members.some(({ botId }) => botId === id))) return undefined

  // A cancelled task, or one of another group, counts as no task.
  const taskOf = (threadId: string): GroupTask | undefined => {
    const task = store.groupTasks.forThread(threadId)
    return task?.groupId === groupId && task.status !== 'cancelled' ? task : undefined
  }
  // Inside a thread, just the task's assignee and the group's coordinator may use images; in the
  // main topic this check falls away.
  if (actor.threadId !== undefined) {
    const task = taskOf(actor.threadId)
    if (!task || (task.assigneeBotId !== actor.botId && group.coordinatorBotId !== actor.botId)) return undefined
  }
  // Images from the main topic come back without a task, which spares them the check for published
  // results.
  if (source.threadId === undefined) return { group }
  const task = taskOf(source.threadId)
  // A source that names no task accepts the thread's own; one that names a different task is
  // refused.
  return task?.assigneeBotId === source.botId && (source.taskId ?? task.id) === task.id ? { group, task } : undefined
}

/** Whether a topic is the group's main one, or a thread of it where one is named. */
function isPlaceOf(group: Group, topic: Conversation, threadId: string | undefined): boolean {
  if (topic.groupId !== group.id) return false
  if (threadId === undefined) return topic.kind === 'group' && topic.id === group.conversationId
  return topic.kind === 'thread' && topic.id === threadId && topic.threadOf === group.conversationId
}

/** What the task's result has carried from its thread into the group's main topic. */
function publishedImages(
  { database }: Store,
  { conversationId }: Group,
  { id, assigneeBotId }: GroupTask,
): Set<string> {
  // An image counts as published when a result of the task points to a finished assistant message
  // by the assignee in the group's main topic, and that message links the image. The values bind
  // in the order task, topic, Bot.
  const rows = database.all<{ id: string }>(
    `SELECT attachment_id AS id FROM group_task_results AS result
    JOIN messages ON messages.id = result.message_id
    JOIN message_attachment_links AS link ON link.message_id = messages.id
    WHERE result.task_id = ? AND conversation_id = ? AND bot_id = ? AND role = 'assistant' AND status = 'done'`,
    id,
    conversationId,
    assigneeBotId,
  )
  return new Set(rows.map((row) => row.id))
}
