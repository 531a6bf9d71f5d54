import { homedir } from 'node:os'
import { resolve } from 'node:path'

import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import { analyzeCommand } from '#platform/commandLine/analyze.ts'

import { services as turnsOf } from '../../services/folderTurns/index.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import { summaryOf } from '../activity/summaryOf.ts'
import { defineExtension } from '../extension.ts'

/** Lets a call that changes files wait while another Bot does so in the same folder. */
export const extensions = defineExtension((api, brain, run) => {
  const { request: { bot }, outlet, tools } = run
  /** What ends the turn of each call. */
  const open = new Map<string, () => void>()

  /** The working folders in which a call may change something. */
  const foldersOf = async (name: string, input: unknown): Promise<readonly string[]> => {
    const { policy, schema } = tools[name] ?? {}
    if (!policy?.wants || !schema || !['write_file', 'run_command'].includes(policy.category)) return []
    const { writes = [], command } = await policy.wants(schema.parse(input), brain, run)
    const { primary, writable } = workplaceOf(brain, run.request)
    const folders = await Promise.all(writable.map(realTarget))
    if (command) {
      const { readonly: changesNothing } = await analyzeCommand(command.line, { cwd: resolve(primary, command.cwd ?? '.'), home: homedir() })
      return changesNothing ? [] : folders
    }
    const paths = await Promise.all(writes.map((path) => realTarget(resolve(primary, path))))
    return folders.filter((folder) => paths.some((path) => isInside(folder, path)))
  }

  api.on('tool_execution_start', async ({ call: { id, name, input }, run: { signal } }) => {
    // What is wrong with its folders the call itself will say.
    const folders = await foldersOf(name, input).catch(() => [])
    if (folders.length === 0) return
    const shown = { toolCallId: id, tool: name, summary: brain.store.redact(summaryOf(input)) }
    let hasWaited = false
    const end = await turnsOf(brain).take(bot.id, folders, signal, (botId) => {
      hasWaited = true
      outlet.tool({ ...shown, phase: 'start', waitingFor: (brain.store.bots.get(botId)?.name ?? '').slice(0, 200) })
    })
    open.set(id, end)
    if (hasWaited) outlet.tool({ ...shown, phase: 'start' })
  })
  const close = (id: string): void => {
    open.get(id)?.()
    open.delete(id)
  }
  api.on('tool_execution_end', ({ call }) => close(call.id))
  api.on('agent_settled', () => [...open.keys()].forEach(close))
})
