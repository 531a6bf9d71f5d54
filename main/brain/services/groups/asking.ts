/*
 * Lets one group member put a question to another in the same conversation and holds the asking
 * run until the reply is there. A question is refused without a group, in a paused group, in a
 * circle of waiting members or with no handoff left. Otherwise the asked member gets a run of its
 * own, and #waiting notes who waits for whom until that run ends or the asker is aborted.
 */
import { HANDOFF_LIMIT } from '#contract/groups/handoff.ts'
import { untilAborted } from '#platform/base/wait.ts'

import type { Brain } from '../../brain.ts'
import { finalAnswer } from '../../engine/finalAnswer.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { groupWork as words } from '../../words/groupWork.ts'
import { startMemberWork } from './memberWork.ts'
import { memberNamed } from './members.ts'

/** Members that ask each other and wait for the answer. */
export class Asking {
  readonly #brain: Brain
  /** Whom each member waits for, in one conversation each. */
  readonly #waiting = new Map<string, string>()

  constructor(brain: Brain) {
    this.#brain = brain
  }

  async ask(run: RunContext, toolCallId: string, member: string, question: string, signal: AbortSignal): Promise<string> {
    const { store } = this.#brain
    const { bot, topicId, cause: { groupId, cycleId } = {} } = run.request
    if (!groupId) throw new Error(words.onlyCoordinator)
    if (store.groups.get(groupId)?.paused) throw new Error(words.paused)
    const asked = memberNamed(this.#brain, groupId, bot.id, member)
    // The loop follows the chain from the asked member. If A waits for B and B for C, a question
    // from C to A walks A, B, C and is refused, as none of them could go on. The topic is part of
    // the key, so waits in other conversations don't count.
    const [self, other] = [`${topicId}:${bot.id}`, `${topicId}:${asked.id}`]
    // It would get its turn only once this one has ended.
    for (let next: string | undefined = other; next !== undefined; next = this.#waiting.get(next)) {
      if (next === self) throw new Error(words.waitsForYou(asked.name))
    }
    // Taken after the other checks, so that a question they refuse uses up no handoff.
    if (!store.groupCycles.takeHandoff(groupId)) throw new Error(words.tooManyHandoffs(HANDOFF_LIMIT))
    const detail = { collaborationAction: 'ask', groupId, targetBotId: asked.id, targetBotName: asked.name, conversationId: topicId, toolCallId } as const
    store.audit.append({ botId: bot.id, runId: run.id, kind: 'collaboration.queued', detail })
    const answering = startMemberWork(this.#brain, {
      groupId, botId: asked.id, topicId, kind: 'wake', input: words.asked(bot.name, question),
      cause: { parentRunId: run.id, cycleId: cycleId ?? null, triggerKey: `tool:${toolCallId}` },
    })
    this.#waiting.set(self, other)
    try {
      const { status } = await untilAborted(answering.ended, signal)
      const reply = status === 'done' ? store.messages.get(answering.outlet.messageId ?? '') : undefined
      return (reply && finalAnswer(reply)) || words.noAnswer(asked.name)
    } finally {
      // Needed on failure and abort too: an entry left behind would make later questions look like
      // circles.
      this.#waiting.delete(self)
      // Whoever stops a member wants no answer for it either.
      if (signal.aborted) answering.stop()
    }
  }
}
