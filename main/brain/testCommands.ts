import { mkdir } from 'node:fs/promises'

import type { SandboxRules } from '#platform/sandbox/sandbox.ts'

import { defineService } from './brain.ts'
import { runs } from './engine/runs.ts'
import type { TestBot } from './testBot.ts'
import { noLeave } from './tools/wants.ts'
import { workplaceOf } from './tools/workplace.ts'

/** Allows every command in the Bot's own folder, with all that is public there; or without a sandbox. */
export const allowCommands = ({ isConfined = true } = {}) => defineService((brain) => {
  runs(brain).authorize = async (_, { request }) => {
    const { primary: cwd } = workplaceOf(brain, request)
    await mkdir(cwd, { recursive: true })
    const rules: SandboxRules = { cwd, writable: [cwd], hidden: [brain.dataDir], network: { allow: 'public' } }
    return { allow: true, leave: { ...noLeave, command: async () => ({ cwd, rules: isConfined ? rules : undefined }) } }
  }
  return {}
}, { isFirst: true })

/** Lets the model make one call, and gives what it got. */
export async function callTool(bot: TestBot, tool: string, input: object): Promise<string> {
  let result = ''
  const done = new Promise<void>((resolve) => {
    bot.server.answer = () => {
      bot.server.answer = (request) => {
        result = String(request.messages.findLast(({ role }) => role === 'tool')?.content)
        resolve()
        return ['Done']
      }
      return [{ tool, input }]
    }
  })
  await Promise.all([bot.ask('Do it'), done])
  return result
}
