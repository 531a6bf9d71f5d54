/*
 * Gathers what one member of a group needs to know for its work in one topic: the announcement,
 * the members, live workflows, open tasks, messages it hasn't had yet, and recent images. Each
 * read() queries the store afresh, so changes in the group show up at the next call. Attachments
 * are cached by id for as long as the GroupView lives, so repeated calls read no file twice. In a
 * thread, the messages of the topic above it come first, without priority, and those of the thread
 * follow with it.
 */
import type { Message } from '#contract/chat/message.ts'
import { saidText } from '#contract/execution/question.ts'
import type { Group } from '#contract/groups/group.ts'

import type { Brain } from '../../brain.ts'
import { readAttachment } from '../../engine/attachments.ts'
import type { GroupContext, GroupImage, GroupMessage, GroupPart } from '../../extensions/context/groupContext.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import { groupPlans as planWords } from '../../words/groupPlans.ts'
import { groupWork as words } from '../../words/groupWork.ts'
import { messages as messageWords } from '../../words/messages.ts'

const MAX_MESSAGES = 50
/** The model can look up the others. */
const MAX_TASKS = 20
const MAX_RUNS = 200
const MAX_DESCRIPTION = 300
/** More than a request can show, since some may be too large for it. */
const MAX_IMAGES = 10
/** Of a file that was sent to somebody else. */
const MAX_FILE_TEXT = 8000

interface Place {
  readonly groupId: string
  readonly botId: string
  readonly topicId: string
}

type Attached = NonNullable<Message['attachments']>[number]

/**
 * Tells a member at work what it is to know of its group at each moment. Its own part of the conversation is in its
 * session; the files that were sent are read once.
 */
export class GroupView {
  readonly #brain: Brain
  readonly #place: Place
  /**
   * Holds promises rather than results, so two messages that carry the same file share one read
   * even while it is still going on.
   */
  readonly #images = new Map<string, Promise<GroupImage['image'] | undefined>>()
  readonly #texts = new Map<string, Promise<string>>()

  constructor(brain: Brain, place: Place) {
    this.#brain = brain
    this.#place = place
  }

  async read(): Promise<GroupContext> {
    const { store } = this.#brain
    const { groupId, botId, topicId } = this.#place
    const group = store.groups.get(groupId)
    if (!group) throw new Error('The group is gone.')
    const tasks = store.groupTasks.list(groupId, { status: 'open', limit: MAX_TASKS })
    // A list shorter than the limit is complete, so the open tasks are counted only when it is
    // full. With 20 listed and 27 open, 7 are reported as omitted.
    const omittedTasks = tasks.length < MAX_TASKS ? 0 : store.groupTasks.summary({ groupId }).openCount - tasks.length
    // A member whose Bot is missing from the store gets an empty name here, and so does a task's
    // assignee who is no longer in the group.
    const names = new Map(group.members.map((member) => [member.botId, store.bots.get(member.botId)?.name ?? '']))
    // Only a thread has a topic above it. Elsewhere that list stays empty and just the topic's own
    // messages count.
    const parentId = store.topics.get(topicId)?.threadOf
    const above = parentId ? store.messages.list(parentId, { limit: MAX_MESSAGES }) : []
    const here = store.messages.list(topicId, { limit: MAX_MESSAGES })
    // The order matters: #imagesOf keeps the end of the list, so images sent here win over those
    // from the topic above.
    const images = await this.#imagesOf([...above, ...here])
    return {
      information: words.information(group.name),
      parts: [
        ...(group.announcement ? [{ text: words.announcement(group.announcement), stable: true }] : []),
        ...this.#memberParts(group),
        ...store.groupWorkflows.live(groupId).map(({ name, steps, contract }) => ({
          text: planWords.state(name, steps.map(({ stepId, ownerBotId, status }) => ({
            title: contract.steps?.find(({ id }) => id === stepId)?.title ?? stepId, owner: store.bots.get(ownerBotId)?.name ?? '', status,
          }))),
        })),
        // The oldest go first where room is short.
        ...tasks.map(({ id, title, assigneeBotId, activity }, index) => ({
          text: words.task(id, title, names.get(assigneeBotId) ?? '', activity?.state ?? 'open'), taskRank: tasks.length - index,
        })),
      ],
      omittedTasks,
      messages: [...await this.#newsIn(above, group, false), ...await this.#newsIn(here, group, true)],
      images,
      imageStatus: images.map(({ attachmentId }) => ({ attachmentId, status: 'loaded' })),
      workplace: workplaceOf(this.#brain, { bot: { id: botId }, topicId }).primary,
    }
  }

  #memberParts(group: Group): GroupPart[] {
    return group.members.flatMap(({ botId }) => {
      const bot = this.#brain.store.bots.get(botId)
      if (!bot) return []
      // Called twice for each member, once with the description cut to 300 characters and once
      // without it, which gives the compact form.
      const line = (description: string | undefined) =>
        words.member({ id: bot.id, name: bot.name, description }, bot.id === group.coordinatorBotId, bot.id === this.#place.botId)
      return [{ text: line(bot.description?.slice(0, MAX_DESCRIPTION)), compact: line(undefined), stable: true }]
    })
  }

  /** What the member has no part in. */
  #newsIn(messages: readonly Message[], { coordinatorBotId }: Group, priority: boolean): Promise<GroupMessage[]> {
    const { store } = this.#brain
    const { botId, topicId } = this.#place
    // A message that began one of this member's runs in the topic was the input of that run, so it
    // is no news.
    const answered = new Set(store.runs.list({ botId, conversationId: topicId }, { limit: MAX_RUNS }).map(({ userMessageId }) => userMessageId))
    /** It was read already: as the result of a call, or in the report on a task. */
    const wasTold = ({ runId, taskResult }: Message): boolean => {
      // The result of a task reaches the coordinator as a report. To the other members it is news.
      if (taskResult) return botId === coordinatorBotId
      const run = runId === null ? undefined : store.runs.get(runId)
      // The run was begun by a tool call, and the run that made the call is this member's own, so
      // the answer has come back to it there.
      return run?.triggerKey?.startsWith('tool:') === true && run.parentRunId !== null && store.runs.get(run.parentRunId)?.botId === botId
    }
    // Besides what was told, this drops the member's own messages, errors, replies still being
    // written, and messages with neither text nor attachment. A message with only a file stays in.
    const news = messages.filter((message) =>
      message.botId !== botId && !answered.has(message.id) && message.role !== 'error' && message.status !== 'streaming'
        && (message.content.trim() !== '' || (message.attachments?.length ?? 0) > 0) && !wasTold(message))
    return Promise.all(news.map(async (message) => {
      const { id, role, attachments = [] } = message
      const botName = store.bots.get(message.botId ?? '')?.name
      // Files that give no text come back as empty strings, which the filter below removes before
      // joining.
      const files = await Promise.all(attachments.map((file) => this.#textOf(file)))
      return {
        id, role, priority,
        text: [saidText(message), ...files].filter(Boolean).join('\n'),
        ...(botName !== undefined && { botName }),
        ...(attachments.length > 0 && { attachments: attachments.map(({ kind, id: attachmentId }) => ({ kind, id: attachmentId })) }),
      }
    }))
  }

  /** The latest ones, also those in the member's own session: they are shown as long as the group has them. */
  async #imagesOf(messages: readonly Message[]): Promise<GroupImage[]> {
    const sent = messages.flatMap(({ id: messageId, attachments = [] }) => attachments.filter(({ kind }) => kind === 'image').map(({ id }) => ({ messageId, attachmentId: id })))
    // With 7 images above and 6 here, the last 10 are 3... of the topic above and the 6 here.
    const read = await Promise.all(sent.slice(-MAX_IMAGES).map(async ({ messageId, attachmentId }): Promise<GroupImage[]> => {
      // A read that failed is remembered as undefined too, so this view doesn't try it again, and
      // the image gets no entry.
      const image = await once(this.#images, attachmentId, () => this.#readImage(attachmentId))
      return image ? [{ messageId, attachmentId, image }] : []
    }))
    return read.flat()
  }

  async #readImage(id: string): Promise<GroupImage['image'] | undefined> {
    try {
      const { metadata: { mimeType }, bytes } = await readAttachment(this.#brain, id)
      return { type: 'image', mediaType: mimeType, data: (await bytes()).toString('base64') }
    } catch {
      // It was deleted meanwhile.
      return undefined
    }
  }

  async #textOf({ id, kind, name, mimeType }: Attached): Promise<string> {
    // Images go to the model by way of #imagesOf, and other files that aren't text add nothing to
    // the message.
    if (kind === 'image' || !mimeType.startsWith('text/')) return ''
    return once(this.#texts, id, async () => {
      // The second handler catches a failure of either step before it. The empty string then
      // passes through the next line unchanged, so no heading is written for a missing or empty
      // file.
      const text = await readAttachment(this.#brain, id).then(({ bytes }) => bytes()).then((bytes) => bytes.toString('utf8'), () => '')
      return text && messageWords.file(name, text.slice(0, MAX_FILE_TEXT), text.length > MAX_FILE_TEXT)
    })
  }
}

/**
 * The promise is stored before anyone awaits it, so callers that come while a read is going on get
 * the same one. Whatever it settles to stays in the map.
 */
function once<Value>(known: Map<string, Promise<Value>>, id: string, read: () => Promise<Value>): Promise<Value> {
  const value = known.get(id) ?? read()
  known.set(id, value)
  return value
}
