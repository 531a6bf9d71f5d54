import { changedFolders } from '../../services/folderTurns/changedFolders.ts'
import { services as turnsOf } from '../../services/folderTurns/index.ts'
import { summaryOf } from '../activity/summaryOf.ts'
import { defineExtension } from '../extension.ts'

/** Lets a call that changes files wait while another Bot does so in the same folder. */
export const extensions = defineExtension((api, brain, run) => {
  const { request: { bot }, outlet } = run
  /** What ends the turn of each call. */
  const open = new Map<string, () => void>()

  api.on('tool_execution_start', async ({ call: { id, name, input }, run: { signal } }) => {
    // What is wrong with its folders the call itself will say.
    const folders = await changedFolders(brain, run, { name, input }).catch(() => [])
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
