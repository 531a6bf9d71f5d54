import { randomUUID } from 'node:crypto'

import { IdSchema } from '#contract/common/id.ts'
import { maxLength } from '#contract/common/maxLength.ts'
import { optionalPageBefore } from '#contract/todos/tool.ts'
import * as z from 'zod'

import type { ChildTask } from '#store/execution/childTasksRepo.ts'

import type { Brain } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { services as continuationsOf } from '../../services/continuations/index.ts'
import { services as executionOf } from '../../services/execution/index.ts'
import { scopeOf } from '../../services/execution/plans.ts'
import { isLive } from '../../services/execution/subtasks.ts'
import { tasks as words } from '../../words/tasks.ts'
import { defineTool } from '../tool.ts'

const DEFAULT_SECONDS = 300
const MAX_SECONDS = 3_600
const DEFAULT_PAGE = 20

/** Few conversations need them. */
const loaded = { group: 'tasks', exposure: 'deferred' } as const

export const tools = {
  task_spawn: defineTool({
    ...loaded,
    description: 'Hand a self-contained part of your work to a run of its own, which works beside you with the same folders and permissions. It knows nothing of this conversation, so put all that it needs into the prompt. With mode "plan" it only looks around and plans.',
    schema: z.strictObject({
      title: z.string().trim().min(1).check(maxLength(200)),
      prompt: z.string().trim().min(1).check(maxLength(16_000)),
      mode: z.literal('plan').optional(),
      model: z.enum(['cheap', 'main']).optional(),
    }),
    attributes: { readOnly: false },
  }, (brain, run) => async ({ model, ...task }, { id }) => {
    const started = await executionOf(brain).subtasks.spawn(run, id, task)
    return [words.started(started), model === 'cheap' && words.cheapIgnored].filter(Boolean).join('\n')
  }),

  task_wait: defineTool({
    ...loaded,
    description: `Wait until tasks that you started have ended, ${DEFAULT_SECONDS} seconds at most unless timeout says otherwise, and read their results. Without taskIds it waits for all of this conversation that are at work.`,
    schema: z.strictObject({
      taskIds: z.array(IdSchema).min(1).max(50).optional(),
      timeout: z.number().positive().max(MAX_SECONDS).optional().describe('Seconds'),
    }),
    attributes: { readOnly: true },
  }, (brain, run) => async ({ taskIds, timeout = DEFAULT_SECONDS }, { signal }) => {
    const live = brain.store.childTasks.list(scopeOf(run)).items.filter((task) => isLive(task) || task.parentRunId === run.id)
    const wanted = taskIds?.map((id) => taskOf(brain, run, id).summary.id) ?? live.map(({ id }) => id)
    if (wanted.length === 0) return words.none
    const tasks = await executionOf(brain).subtasks.wait(wanted, timeout * 1000, signal)
    continuationsOf(brain).read(tasks.filter((task) => !isLive(task)))
    return words.reports(tasks)
  }),

  task_status: defineTool({
    ...loaded,
    description: 'Look at the tasks that you started in this conversation, newest first, without waiting for them. With a taskId you read what was said and done in that one.',
    schema: z.strictObject({ taskId: IdSchema.optional(), before: optionalPageBefore, limit: z.int().min(1).max(50).optional() }),
    attributes: { readOnly: true },
    parallel: true,
  }, (brain, run) => async ({ taskId, before, limit = DEFAULT_PAGE }) => {
    if (taskId === undefined) {
      const { items, nextBefore } = brain.store.childTasks.list(scopeOf(run), { before, limit })
      return words.list(items, nextBefore)
    }
    const { summary, ownTopicId } = taskOf(brain, run, taskId)
    const messages = ownTopicId === null ? [] : brain.store.messages.list(ownTopicId, { before, limit })
    return words.history(summary, messages, messages.length === limit ? messages[0]?.id : undefined)
  }),

  task_message: defineTool({
    ...loaded,
    description: 'Write to a task that you started while it works. It reads the message at its next step.',
    schema: z.strictObject({ taskId: IdSchema, message: z.string().trim().min(1).check(maxLength(8000)) }),
    attributes: { readOnly: true },
  }, (brain, run) => async ({ taskId, message }) => {
    const { delivery } = executionOf(brain).subtasks.message(taskOf(brain, run, taskId), randomUUID(), message)
    return words.delivery[delivery]
  }),

  task_cancel: defineTool({
    ...loaded,
    description: 'Stop a task that you started and no longer need.',
    schema: z.strictObject({ taskId: IdSchema }),
    attributes: { readOnly: true },
  }, (brain, run) => async ({ taskId }) => {
    executionOf(brain).subtasks.cancel(taskOf(brain, run, taskId).summary)
    return words.cancelled(taskOf(brain, run, taskId).summary)
  }),
}

/** Only those that the Bot started in the same conversation. */
function taskOf({ store }: Brain, run: RunContext, id: string): ChildTask {
  const { botId, conversationId } = scopeOf(run)
  const task = store.childTasks.get(id)
  if (task?.summary.botId === botId && task.summary.conversationId === conversationId && !task.summary.deletedAt) return task
  throw new Error(words.unknown)
}
