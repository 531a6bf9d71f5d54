/*
 * Sums up the work that goes on and sends it to the desktop when the summary has changed. Runs
 * that start, change or end call `refresh`, which sets one timer; when it fires, `#tell` builds
 * the whole picture from the store and the active runs and compares it with what was told last.
 * Pending approvals and working runs become items of the same shape, each with a target that the
 * desktop can open.
 */
import { isDeepStrictEqual } from 'node:util'

import type { Approval } from '#contract/approvals/approval.ts'
import type { Bot } from '#contract/bots/bot.ts'
import type { LiveActivityItem } from '#contract/runtime/liveActivity.ts'

import type { Brain } from '../../brain.ts'
import type { Doing } from '../../engine/doing.ts'
import type { Run } from '../../engine/run.ts'
import { runs } from '../../engine/runs.ts'

/** Nobody could follow more. */
const TELL_MS = 500
const MAX_ITEMS = 20
const MAX_TITLE = 200
/**
 * Counted in UTF-16 units. A character may take two of them, so `stepOf` keeps 40 / 2 = 20
 * characters.
 */
const MAX_TARGET = 40

/** Tells the desktop how much work goes on, and of each Bot what it does. */
export class Live {
  readonly #brain: Brain
  #timer: NodeJS.Timeout | undefined
  /**
   * Starts as the idle state, so a brain with nothing to do sends no event at all.
   */
  #told: { readonly count: number; readonly items: readonly LiveActivityItem[] } = { count: 0, items: [] }

  constructor(brain: Brain) {
    this.#brain = brain
    const all = runs(brain)
    const unsubscribe = [all.onStarted(() => this.refresh()), all.onChanged(() => this.refresh()), all.onEnded(() => this.refresh())]
    brain.onStop(async () => {
      clearTimeout(this.#timer)
      for (const stop of unsubscribe) stop()
    })
    this.refresh()
  }

  /** Something may have changed. */
  refresh(): void {
    // While a timer is pending, further calls change nothing: ten changes within 500 ms lead to
    // one report, 500 ms after the first of them.
    this.#timer ??= setTimeout(() => this.#tell(), TELL_MS)
  }

  #tell(): void {
    // Cleared before all else, or `refresh` would never set a timer again.
    this.#timer = undefined
    if (this.#brain.stopping.aborted) return
    // The count comes from the store and takes in runs that get no item, such as subtasks, so it
    // can be higher than the number of items.
    const count = this.#brain.store.runs.activeCount()
    const items = count === 0 ? [] : this.#items()
    const before = this.#told
    // Compared by content, as the items are built anew each time.
    if (isDeepStrictEqual({ count, items }, before)) return
    this.#told = { count, items }
    if (count !== before.count) this.#brain.emit('runtime.activeRuns', { count })
    this.#brain.emit('runtime.liveActivity', { items })
  }

  /** What waits for the person comes first. */
  #items(): LiveActivityItem[] {
    const { store } = this.#brain
    const cards = store.approvals.pending({ limit: MAX_ITEMS })
    const asking = new Set(cards.map(({ runId }) => runId))
    // A run that waits for an approval is already there as its card. One without a message yet is
    // left out until it has one.
    const working = runs(this.#brain).active.filter((run) => !run.hasEnded && !asking.has(run.id) && run.outlet.messageId !== undefined && run.kind !== 'subtask')
    // Cards whose Bot is gone drop out before the cut. With 20 cards left, no working run is
    // shown.
    return [...cards.map((card) => this.#waitingItem(card)), ...working.map((run) => this.#workingItem(run))].flatMap((item) => item ?? []).slice(0, MAX_ITEMS)
  }

  #waitingItem({ id, botId, conversationId, messageId, localized, title, createdAt }: Approval): LiveActivityItem | undefined {
    const bot = this.#brain.store.bots.get(botId)
    if (!bot) return undefined
    return {
      key: `approval:${id}`, ...faceOf(bot), kind: 'waiting', title: title.slice(0, MAX_TITLE) || null, startedAt: createdAt,
      ...(localized && { localizedTitle: { zh: localized.zh.title.slice(0, MAX_TITLE), en: localized.en.title.slice(0, MAX_TITLE) } }),
      target: this.#targetOf(botId, conversationId, messageId),
    }
  }

  #workingItem({ id, botId, topicId, kind, doing, outlet }: Run): LiveActivityItem | undefined {
    const { store } = this.#brain
    const bot = store.bots.get(botId)
    const run = store.runs.get(id)
    // The start time comes from the stored run; until there is one, the run has no item.
    if (!bot || !run?.startedAt) return undefined
    const step = doing && stepOf(doing)
    return {
      key: `run:${id}`, ...faceOf(bot),
      kind: run.groupId !== null ? 'group' : kind === 'routine' ? 'routine' : 'chat',
      title: store.topics.get(topicId)?.title?.slice(0, MAX_TITLE) || null,
      startedAt: run.startedAt,
      ...(step !== undefined && { step }),
      ...(doing?.phase === 'writing' && { replying: true }),
      target: this.#targetOf(botId, topicId, outlet.messageId),
    }
  }

  /**
   * The target falls back to the Bot's details when the topic is missing or internal. The message
   * is then left out too, as it could not be found without its conversation.
   */
  #targetOf(botId: string, conversationId: string | null | undefined, messageId: string | undefined): LiveActivityItem['target'] {
    const { topics } = this.#brain.store
    // Pages can't open the topic of a task.
    const topic = conversationId && !topics.isInternal(conversationId) ? topics.get(conversationId) : undefined
    if (topic?.groupId) return { view: 'group', groupId: topic.groupId, ...(topic.kind === 'thread' && { threadId: topic.id }), ...(messageId && { messageId }) }
    return { botId, tab: 'details', ...(topic && { conversationId: topic.id, ...(messageId && { messageId }) }) }
  }
}

function faceOf({ id, name, avatarShape, avatarColor, avatarEyes, avatarImage }: Bot): Pick<LiveActivityItem, 'botId' | 'botName' | 'avatar'> {
  return { botId: id, botName: name.slice(0, MAX_TITLE), avatar: { shape: avatarShape, color: avatarColor, eyes: avatarEyes, image: avatarImage ?? null } }
}

function stepOf(doing: Doing): string | undefined {
  // Only a tool that is running makes a step, and only if its name is plain: lower-case letters,
  // digits and underscores, 64 characters at most.
  if (doing.phase !== 'executing_tool' || !/^[a-z][a-z0-9_]{0,63}$/.test(doing.tool)) return undefined
  // Control and format characters and line separators would disturb a one-line label. If nothing
  // is left, the tool's name stands alone.
  const target = (doing.target ?? '').replaceAll(/[\p{Cc}\p{Cf}\p{Zl}\p{Zp}]/gu, '').trim()
  // Cut between characters, and never in the middle of one.
  const short = Array.from(target).slice(0, MAX_TARGET / 2).join('')
  return short ? `${doing.tool}: ${short}` : doing.tool
}
