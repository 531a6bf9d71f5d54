/*
 * Lets a model read, replace and pause on the plan of its conversation. The plan is found by the
 * scope derived from the run, so the model never has to name a conversation. The version that it
 * read last comes back as expectedVersion with the next write, which is how a stale write is
 * noticed.
 */
import { TodoPauseSchema, TodoUpdateSchema } from '#contract/execution/todo.ts'
import * as z from 'zod'

import { services as executionOf } from '../../services/execution/index.ts'
import { scopeOf } from '../../services/execution/plans.ts'
import { plan as words } from '../../words/plan.ts'
import { type Pause, pauseResult } from '../pause.ts'
import { defineTool } from '../tool.ts'

export const tools = {
  todo_list: defineTool({
    description: 'Read your plan in this conversation: its goal, its steps and its version.',
    schema: z.strictObject({}),
    attributes: { readOnly: true },
    parallel: true,
  }, (brain, run) => async () => words.shown(executionOf(brain).plans.read(scopeOf(run)))),

  todo_update: defineTool({
    description: 'Write your plan in this conversation, which the person sees and may tick, too. Use it for work of several steps: list them first, keep one in progress, and mark each as soon as it is done. Always give all steps, with the same ids as before; expectedVersion is the version that you saw last, 0 for the first plan.',
    schema: TodoUpdateSchema,
    attributes: { readOnly: true },
  }, (brain, run) => async (update, { id: toolCallId }) => {
    const { plans } = executionOf(brain)
    const { messageId } = run.outlet
    // Run, message and tool call are passed on together, or null when the outlet has no message
    // id.
    const plan = plans.write(scopeOf(run), update, messageId === undefined ? null : { runId: run.id, messageId, toolCallId })
    // The answer is built from the plan as it stands now, read afresh, so the model gets the
    // current state along with the error.
    return plan ? words.written(plan) : { content: [{ type: 'text', text: words.outdated(plans.read(scopeOf(run))) }], isError: true }
  }),

  todo_pause: defineTool({
    description: 'End your turn before your plan is done, and say why: you are blocked, need the person, want a review, have reached a good point to stop, or wait for tasks or a reply. Only with the reason needs_user you may add a question with 2 to 4 options.',
    schema: TodoPauseSchema,
    prepare: withoutEmptyQuestion,
    attributes: { readOnly: true },
  }, (_, run) => async (pause) => pauseResult(run, pause satisfies Pause, words.paused)),
}

/** Models like to fill in every field. */
function withoutEmptyQuestion(input: unknown): unknown {
  // Drops any falsy question before the schema sees it: { reason: 'needs_user', question: '' }
  // becomes { reason: 'needs_user' }. All other input goes on unchanged, for the schema to judge.
  if (typeof input !== 'object' || input === null || !('question' in input) || input.question) return input
  const { question: _, ...pause } = input
  return pause
}
