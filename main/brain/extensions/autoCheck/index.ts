import * as z from 'zod'

import { services as autoCheckOf } from '../../services/autoCheck/index.ts'
import { services as checkpointsOf } from '../../services/checkpoints/index.ts'
import { defineExtension } from '../extension.ts'
import { check, type OwnCall } from './check.ts'

/** A change to these breaks nothing that a command could find. */
const PROSE = /\.(?:md|markdown|txt|rst|adoc|pdf|docx?|xlsx?|pptx?|odt|csv|png|jpe?g|gif|webp|svg|mp[34]|log)$/i

const succeeded = z.object({ exitCode: z.literal(0) })
const plainCommand = z.strictObject({ command: z.string(), timeout: z.number().optional() })

/** Checks what a run changed once its Bot thinks that it is done, and gives back to it what doesn't pass. */
export const extensions = defineExtension((api, brain, run) => {
  const checks = autoCheckOf(brain)
  /** What the Bot did that may have changed something, in order; a command that succeeded with its line. */
  const calls: OwnCall[] = []
  let round = 0

  api.on('before_agent_start', async () => {
    if (await checks.needsProposal(run)) api.setActiveTools([...new Set([...api.activeTools(), 'check_command_propose'])])
  })
  api.on('tool_execution_end', ({ call: { id, name, input }, result }) => {
    const tool = run.tools[name]
    if (!tool?.policy || tool.attributes.readOnly) return
    const hasSucceeded = name === 'run_command' && succeeded.safeParse(result.details).success
    calls.push({ id, line: hasSucceeded ? plainCommand.safeParse(input).data?.command.trim() : undefined })
  })
  api.on('agent_before_settle', async ({ stopReason, continueWith }) => {
    if (stopReason !== 'stop' || continueWith !== undefined || calls.length === 0) return undefined
    const plan = await checks.planFor(run)
    if (!plan || (round === 0 && !(await hasChangedCode()))) return undefined
    const goOn = await check(brain, run, plan, { round, calls })
    if (goOn === undefined) return undefined
    round++
    return { continueWith: goOn }
  })

  async function hasChangedCode(): Promise<boolean> {
    return (await checkpointsOf(brain).changesOf(run)).some(({ path }) => !PROSE.test(path))
  }
}, { isLast: true })
