/*
 * Lets the members of a group work together: ask and wait, hand out a task, or close one. Which
 * tools a run gets depends on its group and its cause, so the two task tools never appear
 * together. The tools only shape the input; the groups service does the work with the run it is
 * given.
 */
import * as z from 'zod'

import { maxLength } from '#contract/common/maxLength.ts'
import { plainText } from '#contract/common/text.ts'
import { HANDOFF_FILES } from '#contract/groups/handoff.ts'
import { DeliverablePathSchema } from '#contract/skills/delivery.ts'

import { services as groupsOf } from '../../services/groups/index.ts'
import { defineTool } from '../tool.ts'

/**
 * Trimming comes before the length checks, so a name of spaces only is refused as empty.
 */
const member = z.string().trim().min(1).check(maxLength(200)).describe('The name or id of a member')
const line = (length: number) => z.string().trim().min(1).check(maxLength(length)).refine(plainText)

export const tools = {
  ask_bot: defineTool({
    description: 'Ask another member of your group something and wait for the answer. Put all that it needs to know into the question.',
    schema: z.strictObject({ member, question: z.string().trim().min(1).check(maxLength(16_000)) }),
    attributes: { readOnly: true },
    // Offered to every member, in contrast to assign_task below.
    suits: ({ group }) => group !== undefined,
  }, (brain, run) => ({ member: asked, question }, { id, signal }) => groupsOf(brain).asking.ask(run, id, asked, question, signal)),

  assign_task: defineTool({
    description: 'Give a piece of work to another member of your group, who does it in a thread of its own while you end your turn. You are woken with the results once all tasks have ended.',
    schema: z.strictObject({
      member,
      title: z.string().trim().min(1).check(maxLength(200)),
      instructions: z.string().trim().min(1).check(maxLength(16_000)).describe('Complete in itself: the goal, what is known, and what is wanted back'),
      files: z.array(DeliverablePathSchema).min(1).max(HANDOFF_FILES).optional().describe('Files that have to be there afterwards, relative to the main working folder'),
      form: line(500).optional().describe('For whom the result is, and in which shape'),
      condition: line(1000).optional().describe('When it is good enough; you judge it when the result is there'),
    }),
    attributes: { readOnly: false },
    // The coordinator may assign only outside a task; a run that a task caused gets finish_task
    // instead, so tasks can't hand out further tasks.
    suits: ({ group, cause }) => group?.isCoordinator === true && !cause?.taskId,
  }, (brain, run) => async ({ files = [], form = null, condition = null, ...task }, { id }) => {
    // An empty files list can only come from leaving files out, as the schema wants at least one.
    // A handoff is passed on as soon as one of the three is given: with files alone, form and
    // condition go along as null, and with none of them the key is missing altogether.
    const isBare = files.length === 0 && form === null && condition === null
    return groupsOf(brain).assignments.assign(run, id, { ...task, ...(!isBare && { handoff: { files, form, condition } }) })
  }),

  finish_task: defineTool({
    description: 'Close the task that you work on. The summary is the result as the person and the coordinator read it, so put all of it there, or say where it is.',
    schema: z.strictObject({
      status: z.enum(['done', 'cancelled']).optional().describe('"cancelled" when it can\'t be done; the summary then says why'),
      summary: z.string().trim().min(1).check(maxLength(16_000)),
    }),
    attributes: { readOnly: true },
    // Needs a task as the run's cause, because there is nothing to close otherwise.
    suits: ({ group, cause }) => group !== undefined && Boolean(cause?.taskId),
  }, (brain, run) => async ({ status = 'done', summary }) => groupsOf(brain).assignments.finish(run, status, summary)),
}
