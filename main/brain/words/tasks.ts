/*
 * Writes tasks that a model has handed on as text: their state, results, history and the notices
 * about them. One status line is the base that lists, reports, histories and notices build on, so
 * a task is named in the same way everywhere. Paged output carries the id to ask with next. The
 * rest are fixed sentences, such as refusals and what became of a message to a task.
 */
import type { Message } from '#contract/chat/message.ts'
import type { TaskSummary } from '#contract/execution/task.ts'
import { truncateMiddle } from '#platform/agent/context.ts'

/**
 * The limit for one message of a history, not for the whole of it.
 */
const MAX_MESSAGE = 4_000

/**
 * Each wording has to fit behind the colon in line; satisfies turns a status without words into a
 * type error.
 */
const states = {
  queued: 'waits for its turn', running: 'at work', stopping: 'being stopped', done: 'done', error: 'failed', aborted: 'stopped', interrupted: 'interrupted',
} as const satisfies Record<TaskSummary['status'], string>

const line = ({ id, title, status }: TaskSummary): string => `Task ${id} "${title}": ${states[status]}`

/**
 * A task without a result is just its status line. The note about the cut follows the result, so
 * that the model doesn't take a part for the whole.
 */
const report = (task: TaskSummary): string =>
  [line(task), task.result && `Result:\n${task.result}`, task.resultTruncated && '[The result was longer and is cut here.]'].filter(Boolean).join('\n')

/** What models read about the tasks that they hand on. */
export const tasks = {
  role: (title: string): string => `You work on a part of a larger piece of work, named "${title}", on your own. Nobody reads along, and your last message is the whole result that is handed back: put into it all that was asked for.`,
  started: (task: TaskSummary): string => `${line(task)}. Go on with your own work, read its result with task_wait when you need it, or end your turn: you are woken when it has ended.`,
  cheapIgnored: 'It runs on your own model: the cheaper one is for workflows only.',
  tooDeep: 'Tasks can\'t be handed on any further here. Do this part yourself.',
  tooMany: (limit: number): string => `All ${limit} tasks that this work may start have been started. Do the rest yourself.`,
  stillLive: '[From the application: tasks that you started are still at work. Wait for them with task_wait and use their results, or cancel those that you no longer need.]',
  unknown: 'You have started no such task here.',
  none: 'You have started no tasks here.',
  // tasks.none is read when the function is called, by which time the constant is set. A null next
  // adds no line.
  list: (list: readonly TaskSummary[], next: string | null): string =>
    list.length === 0 ? tasks.none : [...list.map(line), next && `[There are older ones: ask with before ${next}.]`].filter(Boolean).join('\n'),
  // Each message is one block: its shortened text, then a line for each tool call. The pointer to
  // earlier messages stands above the blocks, where the history breaks off, and is dropped when
  // next is undefined.
  history: (task: TaskSummary, messages: readonly Message[], next: string | undefined): string => [
    line(task),
    next && `[There are earlier messages: ask with before ${next}.]`,
    ...messages.map(({ role, content, tools = [] }) => [
      `${role === 'user' ? 'Request' : 'Task'}: ${truncateMiddle(content, MAX_MESSAGE)}`,
      ...tools.map(({ tool, summary, status }) => `- ${tool} ${summary} (${status})`),
    ].join('\n')),
  ].filter(Boolean).join('\n\n'),
  reports: (list: readonly TaskSummary[]): string => list.map(report).join('\n\n'),
  // One notice can cover several tasks, so a model is told of them together; the wording follows
  // their number.
  ended: (list: readonly TaskSummary[]): string =>
    `[From the application: ${list.length === 1 ? 'a task that you had started has' : 'tasks that you had started have'} ended. Go on with what they were for.]\n\n${list.map(report).join('\n\n')}`,
  delivery: {
    queued: 'It reads the message at its next step.',
    delivered: 'It has the message already.',
    deferred: 'It has not begun yet, so it did not get the message. Send it again later.',
    stopping: 'It is being stopped and did not get the message.',
  },
  cancelled: (task: TaskSummary): string => `${line(task)}.`,
  resumed: '[From the application: your work was interrupted and goes on now. What was under way then may or may not have taken effect: look before you repeat anything. Go on where you stopped.]',
}
