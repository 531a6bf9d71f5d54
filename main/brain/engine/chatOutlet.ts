import { randomUUID } from 'node:crypto'

import type { Message } from '#contract/chat/message.ts'
import type { AgentErrorCode } from '#contract/runs/errorCode.ts'
import type { Run } from '#contract/runs/run.ts'
import { sidebarKeyOf } from '#contract/sidebar/sidebarKeyOf.ts'
import { errorCode } from '#platform/base/systemError.ts'

import type { Brain } from '../brain.ts'
import type { Doing } from './doing.ts'
import type { Outlet, RunEnd, RunState, ToolNews } from './outlet.ts'

/** Names a reply to everybody who follows it. */
interface ReplyRoute {
  readonly botId: string
  readonly conversationId: string
  readonly groupId?: string
  readonly threadId?: string
  readonly runId: string
  readonly messageId: string
}

interface NewReply {
  readonly usage?: Message['usage']
  /** What was stored with the run and comes before the reply. */
  readonly before?: readonly Message[]
}

/** Puts an empty reply into a run's topic, into which all goes that the run says. The run has to name its message. */
export function beginReply(brain: Brain, run: Run, { usage = null, before = [] }: NewReply = {}): ChatOutlet {
  const { id: runId, botId, conversationId, groupId, messageId } = run
  if (messageId === null) throw new TypeError('A run with a reply names its message')
  const reply = brain.store.messages.insert({
    id: messageId, conversationId, role: 'assistant', content: '', status: 'streaming', runId, botId, usage, markUnread: false,
  })
  const isThread = groupId !== null && brain.store.topics.get(conversationId)?.kind === 'thread'
  const route = { botId, conversationId, runId, messageId, ...(groupId !== null && { groupId }), ...(isThread && { threadId: conversationId }) }
  return new ChatOutlet(brain, route, [...before, reply])
}

/** A crash costs this much of a reply; saving each piece would cost more than the pieces. */
const SAVE_INTERVAL_MS = 100
/** Each save writes the whole text, so that of a long one comes less often. */
const CHARACTERS_PER_MS = 200

/** A run's replies as messages of a chat: pages get each piece of the text, the store gets it in steps. */
class ChatOutlet implements Outlet {
  readonly #brain: Brain
  #route: ReplyRoute
  /** What the pages don't know of yet. */
  #unannounced: readonly Message[]
  #text = ''
  /** Where the latest part begins; what stands before it was said on the way. */
  #partStart = 0
  #partEnded = false
  #saving: NodeJS.Timeout | undefined
  #usage: Message['usage'] | undefined

  /** `messages` came with the run; the route's own is the empty reply. */
  constructor(brain: Brain, route: ReplyRoute, messages: readonly Message[]) {
    this.#brain = brain
    this.#route = route
    this.#unannounced = messages
  }

  get messageId(): string {
    return this.#route.messageId
  }

  get text(): string {
    return this.#text
  }

  open(): void {
    const messages = this.#unannounced
    this.#unannounced = []
    for (const message of messages) this.show(message)
  }

  running(state: RunState = {}): void {
    this.#brain.emit('chat.status', { ...this.#route, state: 'running', ...state })
  }

  doing(doing: Doing): void {
    switch (doing.phase) {
      case 'waiting_model':
        return this.#brain.emit('chat.activity', { ...this.#route, phase: doing.phase })
      case 'preparing_tool':
        return this.#brain.emit('chat.activity', { ...this.#route, ...doing })
      case 'executing_tool':
        return this.#brain.emit('chat.activity', { ...this.#route, phase: doing.phase, tool: doing.tool })
      // The text tells enough.
      case 'writing':
        return this.#brain.emit('chat.activity', { ...this.#route, phase: 'clear' })
    }
  }

  write(text: string): void {
    const newReply = this.#partEnded && this.#text !== ''
    if (newReply) this.#partStart = this.#text.length
    this.#partEnded = false
    this.#text += text
    this.#brain.emit('chat.delta', { ...this.#route, text, ...(newReply && { newReply }) })
    this.#saving ??= setTimeout(() => this.#save(), Math.max(SAVE_INTERVAL_MS, this.#text.length / CHARACTERS_PER_MS))
  }

  endPart(): void {
    this.#partEnded = true
  }

  tool(news: ToolNews): void {
    this.#brain.emit('chat.tool', { ...this.#route, ...news })
  }

  show(message: Message): void {
    const { conversationId, threadId, ...route } = this.#route
    // An addition may stand in the topic above the thread in which it is read.
    const isHere = message.conversationId === conversationId
    this.#brain.emit('chat.message', {
      ...route, conversationId: message.conversationId, ...(isHere && threadId !== undefined && { threadId }), messageId: message.id, message,
    })
  }

  /** What was said so far answered what came before, so a new reply begins below the message. */
  answer(chatReplyTo: string): void {
    if (!this.#text) return
    const { store } = this.#brain
    const { botId, conversationId, runId, messageId } = this.#route
    const id = randomUUID()
    const finished = { facts: this.#facts('stop'), content: this.#text }
    const [ended, next] = store.database.transaction(() => {
      const stored = store.messages.record(messageId, finished.facts, { content: finished.content, status: 'done' })
      const reply = store.messages.insert({
        id, conversationId, role: 'assistant', content: '', status: 'streaming', runId, botId, usage: { chatReplyTo }, markUnread: false,
      })
      store.runs.reply(runId, id)
      return [stored, reply]
    })
    this.#stopSaving()
    this.#route = { ...this.#route, messageId: id }
    this.#text = ''
    this.#partStart = 0
    this.#partEnded = false
    if (ended) this.show(ended)
    this.show(next)
  }

  store(end: RunEnd): void {
    this.#stopSaving()
    const { store } = this.#brain
    const isDone = end.status === 'done'
    const facts = {
      ...this.#facts(end.stopReason),
      runModel: { ...end.model },
      ...(isDone ? end.tokens && { tokens: { ...end.tokens } } : end.provider && { providerFailure: { ...end.provider } }),
    }
    const message = store.messages.record(this.messageId, facts, { content: this.#text, ...(isDone && { status: 'done' }) })
    this.#usage = message?.usage
    // A task's own topic is nobody's news, and from the thread of a group's task the result comes where people look.
    if (end.status !== 'aborted' && this.#route.threadId === undefined && !store.topics.isInternal(this.#route.conversationId)) store.sidebar.activity(sidebarKeyOf(this.#route), true)
  }

  close(end: RunEnd, failure?: AgentErrorCode): void {
    this.#stopSaving()
    const code = failure ?? (end.status === 'error' ? end.code : undefined)
    const { botId, conversationId, groupId, threadId } = this.#route
    if (code) this.#brain.emit('chat.error', { ...this.#route, code, message: code })
    else this.#brain.emit('chat.done', { ...this.#route, usage: this.#usage, stopReason: end.stopReason })
    this.#brain.emit('chat.status', { botId, conversationId, groupId, threadId, runId: null, state: 'idle' })
    this.#brain.emit('sidebar.changed', { conversationKey: sidebarKeyOf(this.#route) })
  }

  /** What is recorded with the finished text. */
  #facts(stopReason: string) {
    return { stopReason, ...(this.#partStart > 0 && { progressTextStart: this.#partStart }) }
  }

  #stopSaving(): void {
    clearTimeout(this.#saving)
    this.#saving = undefined
  }

  #save(): void {
    this.#saving = undefined
    try {
      this.#brain.store.messages.update(this.messageId, { content: this.#text })
    } catch (error) {
      // The next save has all of it again.
      this.#brain.logger.warn({ module: 'run', event: 'reply_save_failed', runId: this.#route.runId, code: errorCode(error) })
    }
  }
}
