/*
 * Passes the model's check commands on to the auto-check service as a proposal, with a note if
 * there is one. The service is asked first whether this run needs a proposal; if not, the answer
 * says so and the commands aren't looked at.
 */
import * as z from 'zod'

import { maxLength } from '#contract/common/maxLength.ts'
import { AutoCheckCommandsSchema, MAX_CHECK_COMMANDS } from '#contract/execution/autoCheck.ts'

import { services as autoCheckOf } from '../../services/autoCheck/index.ts'
import { checks as words } from '../../words/checks.ts'
import { defineTool } from '../tool.ts'

export const tools = {
  check_command_propose: defineTool({
    group: 'checks',
    exposure: 'deferred',
    description: 'Propose to the person which commands check code changes in the main working folder from now on: one to three that the project has already, such as its tests, type check and linter. They run in this order after each of your turns that changed code, so they have to end by themselves and change nothing.',
    schema: z.strictObject({
      // Not every provider understands the pattern that commands have to match.
      commands: z.array(z.string().min(1).max(1000)).min(1).max(MAX_CHECK_COMMANDS).describe('One line each'),
      note: z.string().check(maxLength(500)).optional().describe('Why these, in a sentence for the person'),
    }),
    attributes: { readOnly: true },
  }, (brain, run) => async ({ commands, note }) => {
    const checks = autoCheckOf(brain)
    if (!(await checks.needsProposal(run))) return words.decided
    // The strict check happens here, as the tool's own schema takes any text of 1 to 1000
    // characters. If it refuses, `data` is undefined and nothing is proposed, not even a part of
    // the list.
    const { data } = AutoCheckCommandsSchema.safeParse(commands)
    if (!data) throw new Error(words.notOneLine)
    await checks.propose(run, data, note)
    return words.proposed
  }),
}
