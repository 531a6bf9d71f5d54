/*
 * Turns the model's question into a pause of the run with the reason `needs_user`: the prompt
 * serves as the summary, and the whole question goes along with it so that its options are kept.
 */
import { UserQuestionSchema } from '#contract/execution/question.ts'

import { plan as words } from '../../words/plan.ts'
import { pauseResult } from '../pause.ts'
import { defineTool } from '../tool.ts'

export const tools = {
  ask_user: defineTool({
    description: 'Ask the person a question that only they can decide, with 2 to 4 options of which you recommend one; they can also answer in their own words. It ends your turn, so finish first what does not depend on the answer. Never use it for permissions: those are asked by themselves.',
    schema: UserQuestionSchema,
    attributes: { readOnly: true },
  }, (_, run) => async (question) => pauseResult(run, { reason: 'needs_user', summary: question.prompt, question }, words.asked)),
}
