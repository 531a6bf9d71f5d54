import { randomUUID } from 'node:crypto'

import type { SystemEvent } from '#contract/chat/systemEvent.ts'
import type { BackgroundCommand, BackgroundStopReason } from '#contract/execution/backgroundCommand.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { truncateMiddle } from '#platform/agent/context.ts'
import { userText } from '#platform/models/message.ts'

import { logFault } from '../../../log/fault.ts'
import type { Brain } from '../../brain.ts'
import { beginReply } from '../../engine/chatOutlet.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { runs } from '../../engine/runs.ts'
import { commands as words } from '../../words/commands.ts'
import type { CommandOrigin } from './command.ts'
import type { Job } from './job.ts'

/** So often a Bot goes on by itself, one command leading to the next, before a person has to look. */
const MAX_ROUNDS = 10
/** What one message names. */
const MAX_TOGETHER = 32
const MAX_OUTPUT = 12_000

/** After these nobody waits for what came of the command. */
const DELIBERATE = new Set<BackgroundStopReason | null>(['user', 'bot', 'app_quit', 'chat_deleted', 'bot_archived', 'left_group'])

/** Tells Bots that a command of theirs has ended: in the run that is at work in the topic, or in one that is started for it. */
export class Continuations {
  readonly #brain: Brain
  readonly #changed: (job: Job) => void
  /** By topic, what its Bot doesn't know yet. */
  readonly #news = new Map<string, Job[]>()
  /** The run at work in each topic. */
  readonly #working = new Map<string, string>()
  /** What each run at work has learned. */
  readonly #told = new Map<string, Set<Job>>()

  constructor(brain: Brain, changed: (job: Job) => void) {
    this.#brain = brain
    this.#changed = changed
    runs(brain).onStarted(({ topicId, id }) => this.#working.set(topicId, id))
    runs(brain).onEnded(({ run: { id, topicId }, result }) => this.#runEnded(id, topicId, result.status === 'aborted'))
  }

  /** What is to happen when a command that is started now ends. */
  planFor({ conversationId, runId }: CommandOrigin): NonNullable<BackgroundCommand['continuation']> {
    const { store } = this.#brain
    // Nobody reads along in other places, or others decide there who goes on.
    if (store.topics.get(conversationId)?.kind !== 'dm' || store.topics.isInternal(conversationId)) return 'none'
    let rounds = 0
    for (let run = store.runs.get(runId); run?.automatic && run.parentRunId; run = store.runs.get(run.parentRunId)) rounds++
    return rounds < MAX_ROUNDS ? 'automatic' : 'manual'
  }

  ended(job: Job, stopReason: BackgroundStopReason | null): void {
    if (job.continuation === 'resumed') return
    if (DELIBERATE.has(stopReason)) job.continuation = 'none'
    if (job.continuation !== 'automatic') return
    const { conversationId } = job.command.origin
    job.isContinuationPending = true
    this.#news.set(conversationId, [...(this.#news.get(conversationId) ?? []), job])
    if (!this.#working.has(conversationId)) this.#continue(conversationId)
  }

  /** For the model of a run: what has ended in its topic since it was last told. */
  newsFor({ id, request: { topicId } }: RunContext): readonly Job[] {
    const news = this.#news.get(topicId) ?? []
    const told = this.#told.get(id) ?? new Set()
    for (const job of news) told.add(job)
    if (told.size > 0) this.#told.set(id, told)
    return news
  }

  continueByHand(job: Job): void {
    const { conversationId } = job.command.origin
    if (this.#working.has(conversationId)) throw new RpcError(RpcErrorCodes.busy, 'background_topic_busy')
    if (!job.hasEnded || job.continuation !== 'manual') throw new RpcError(RpcErrorCodes.busy, 'background_continuation_unavailable')
    this.#start([job])
    if (job.continuationFailed) throw new RpcError(RpcErrorCodes.busy, 'background_continuation_unavailable')
  }

  #runEnded(runId: string, topicId: string, wasStopped: boolean): void {
    if (this.#working.get(topicId) === runId) this.#working.delete(topicId)
    const told = this.#told.get(runId) ?? new Set()
    this.#told.delete(runId)
    const news = this.#news.get(topicId) ?? []
    const known = news.filter((job) => told.has(job))
    this.#resumed(known, runId)
    this.#news.set(topicId, news.filter((job) => !told.has(job)))
    // Whoever stops a Bot doesn't want it to begin again by itself.
    if (wasStopped) this.#leaveToPerson(topicId)
    else this.#continue(topicId)
  }

  #leaveToPerson(topicId: string): void {
    for (const job of this.#take(topicId)) {
      job.continuation = 'manual'
      job.isContinuationPending = false
      this.#changed(job)
    }
  }

  #continue(topicId: string): void {
    if (this.#brain.stopping.aborted) return
    const jobs = this.#take(topicId)
    for (let at = 0; at < jobs.length; at += MAX_TOGETHER) this.#start(jobs.slice(at, at + MAX_TOGETHER))
  }

  #take(topicId: string): Job[] {
    const jobs = this.#news.get(topicId) ?? []
    this.#news.delete(topicId)
    return jobs
  }

  #resumed(jobs: readonly Job[], runId: string): void {
    if (jobs.length > 0) this.#brain.store.backgroundCommands.continued(jobs.map(({ id }) => id), runId)
    for (const job of jobs) {
      job.continuation = 'resumed'
      job.isContinuationPending = false
      this.#changed(job)
    }
  }

  /** Lets the Bot go on with what came of its commands, as an answer to a message that names them. */
  #start(jobs: readonly Job[]): void {
    const [first] = jobs
    if (!first) return
    try {
      this.#resumed(jobs, this.#startRun(first.command.origin, jobs))
    } catch (error) {
      if (!(error instanceof RpcError)) logFault(this.#brain, { module: 'commands', event: 'continuation_failed' }, error)
      for (const job of jobs) {
        job.continuation = 'manual'
        job.continuationFailed = true
        job.isContinuationPending = false
        this.#changed(job)
      }
    }
  }

  #startRun({ botId, conversationId, runId: parentRunId }: CommandOrigin, jobs: readonly Job[]): string {
    const { store } = this.#brain
    const bot = store.bots.get(botId)
    const topic = store.topics.get(conversationId)
    if (!bot || bot.archivedAt || !topic || topic.archivedAt) throw new RpcError(RpcErrorCodes.busy, 'background_continuation_unavailable')
    const userMessageId = randomUUID()
    const usage: SystemEvent = { systemEvent: true, trigger: 'background_finished', backgroundCommandIds: jobs.map(({ id }) => id), backgroundBotId: botId }
    const content = jobs.flatMap(({ id, command }) => {
      const ended = store.backgroundCommands.get(id)
      return ended ? words.finished(ended, truncateMiddle(command.output.take().output.trimEnd(), MAX_OUTPUT / jobs.length)) : []
    }).join('\n\n')
    const run = runs(this.#brain).start({
      kind: 'chat',
      bot,
      topicId: conversationId,
      cause: { userMessageId, parentRunId, automatic: true, triggerKey: `background_finished:${jobs[0]?.id}` },
      messageId: randomUUID(),
      input: [{ message: userText(content), source: userMessageId }],
      outlet: (record) => {
        const event = store.messages.insert({ id: userMessageId, conversationId, role: 'user', status: 'done', runId: record.id, content, usage })
        return beginReply(this.#brain, record, { usage: { chatReplyTo: userMessageId }, before: [event] })
      },
    })
    return run.id
  }
}
