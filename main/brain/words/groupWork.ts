/*
 * Supplies the sentences by which a coordinator and the members of a group work together: who
 * belongs to it, what each role does, how a task is handed out, asked about and closed. A task is
 * assigned with a request and the expected results, is held open while promised files are missing,
 * and ends in an outcome; the outcomes of several tasks are then gathered into the message that
 * wakes the coordinator. The code only words these steps and keeps no state, so the order is up to
 * its callers.
 */
import type { Bot } from '#contract/bots/bot.ts'
import type { HandoffSpec } from '#contract/groups/handoff.ts'
import type { GroupTask } from '#contract/groups/task.ts'
import { truncateMiddle } from '#platform/agent/context.ts'

type Member = Pick<Bot, 'id' | 'name' | 'description'>
/**
 * Only the fields that the texts use, so a caller need not have the whole task at hand.
 */
type Task = Pick<GroupTask, 'id' | 'title' | 'status' | 'summary'>

/** What members of a group read about working together. */
export const groupWork = {
  information: (name: string): string => `You work in the group "${name}", a team of AI agents that one person talks with.`,
  announcement: (text: string): string => `For all members: ${text}`,
  // Builds lines such as "Member Ada (b1), coordinator, you: Writes reports". The id is shown
  // because names alone may not tell members apart, and a missing or empty description leaves out
  // the colon.
  member: ({ id, name, description = '' }: Member, isCoordinator: boolean, isSelf: boolean): string =>
    `Member ${name} (${id})${isCoordinator ? ', coordinator' : ''}${isSelf ? ', you' : ''}${description ? `: ${description}` : ''}`,
  task: (id: string, title: string, assignee: string, state: string): string => `Task ${id} "${title}" of ${assignee}: ${state}`,
  coordinator: [
    'You coordinate this group: what the person writes reaches you unless they name other members.',
    'Answer yourself what you can answer well. Give work to the member that it suits with assign_task, each piece once and complete in itself, since the member sees little of this conversation. Then end your turn with a word to the person on who does what: you are woken when all results are there.',
    'A quick question to a member goes through ask_bot. When results come, check them against what the person wanted, and tell the person the outcome.',
  ].join(' '),
  colleague: 'You are a member of this group and were asked for your part. What you write is read by the person and the other members.',
  // Names finish_task as the way to end, since a last message alone would not hand over a result
  // under that name.
  assignee: (title: string): string =>
    `You work on the task "${title}" in a thread of its own. Do it to its end, then call finish_task with the result as the person and the coordinator are to read it. If something essential is open that only the person knows, ask them.`,
  request: (coordinator: string, instructions: string): string => `[${coordinator} gives you this task:]\n${instructions}`,
  // Each part is optional: no files, a null form or a null condition leaves out its line. If
  // nothing is expected, the result is an empty string.
  expects: ({ files, form, condition }: Pick<HandoffSpec, 'files' | 'form' | 'condition'>): string => [
    files.length > 0 && `Leave these files behind, by paths relative to the main working folder: ${files.join(', ')}`,
    form !== null && `The result is wanted like this: ${form}`,
    condition !== null && `It is done when: ${condition}`,
  ].filter(Boolean).join('\n'),
  // Leaves a way out through a second finish_task with a reason, so that a member who can't
  // produce a file isn't stuck.
  incomplete: (missing: readonly string[]): string =>
    `The task is still open, since these files are missing or empty: ${missing.join(', ')}. Write them now. If that can't be, call finish_task again and say why.`,
  // Tells the coordinator not to wait, because it is woken by the results.
  assigned: ({ id, title }: Task, name: string): string => `${name} works on task ${id} "${title}" now. You are woken when the results of all tasks are there, so don't wait for them.`,
  // Takes the place of assigned while the group is paused: the task exists, but its work hasn't
  // begun, and the person should hear that.
  assignedInPause: ({ id, title }: Task, name: string): string => `${name} has task ${id} "${title}" now, but the person has paused the group: the work begins once they let it go on. Tell them so.`,
  alreadyAssigned: ({ id, title }: Task, name: string): string => `${name} works on this already: task ${id} "${title}". No second one was begun.`,
  onlyCoordinator: 'Only the coordinator gives out tasks, in the group\'s own conversation.',
  noMember: (names: readonly string[]): string => `There is no such other member. The others are: ${names.join(', ')}.`,
  // The limit stands for the handoffs already made, so this belongs to the moment when it is
  // reached.
  tooManyHandoffs: (limit: number): string => `The members have handed work to each other ${limit} times for this request, which is the most there is. Go on with what you have, or tell the person where it stands.`,
  paused: 'The person has paused what the members do by themselves, so nobody else can be asked now. Go on without it.',
  // Answers a question that would close a circle: if A waits for B and B asks A, neither could go
  // on.
  waitsForYou: (name: string): string => `${name} is waiting for you, directly or through others, and can't answer now. Go on without it.`,
  asked: (name: string, question: string): string => `[${name} asks you:]\n${question}`,
  noAnswer: (name: string): string => `${name} could not answer. Go on without it, or ask somebody else.`,
  noTask: 'You have no open task here.',
  stoppedInEditor: 'Stopped in the editor. / 已在编辑器中停止。',
  finished: 'The task is closed. End your turn with a short last word, if any.',
  // Reports one task, with its state first, then the summary and the files that are missing. Only
  // the summary is bound by room; the other lines come on top of it.
  outcome: ({ id, title, status, summary }: Task, name: string, { failure, missing, room }: { failure: string | undefined; missing: readonly string[]; room: number }): string => {
    // A failure outranks the status: with failure "timeout" the text says "failed (timeout) and is
    // still open" whatever the status is. Without one, a status other than done or cancelled
    // counts as still open.
    const state = failure !== undefined ? `failed (${failure}) and is still open` : status === 'done' ? 'is done' : status === 'cancelled' ? 'was cancelled' : 'is still open'
    // An empty summary and an empty list of missing files are filtered out, so a plain success is
    // a single line.
    return [
      `Task ${id} "${title}" of ${name} ${state}.`,
      summary && truncateMiddle(summary, room),
      missing.length > 0 && `These files are missing: ${missing.join(', ')}`,
    ].filter(Boolean).join('\n')
  },
  // Expects finished texts, as outcome gives them, and sets a blank line between them because each
  // may have several lines.
  outcomes: (reports: readonly string[]): string =>
    `[From the application: the tasks that you gave out have ended. The person has seen the results. Go on from them: hand out what follows, or tell the person the outcome in a few words.]\n\n${reports.join('\n\n')}`,
  resumed: '[From the application: your work was interrupted and goes on now. What was under way then may or may not have taken effect: look before you repeat anything. Go on where you stopped.]',
}
