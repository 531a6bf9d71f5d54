import { mkdir, stat } from 'node:fs/promises'

import { AgentError } from '../../engine/agentError.ts'
import { groupHomeFolder, homeFolder } from '../../services/workplace/selectedFolders.ts'
import { type Workplace, workplaceOf } from '../../tools/workplace.ts'
import { defineExtension } from '../extension.ts'

/** Lets no run begin whose working folder is gone: the Bot would make it anew, and work on while the person's files are elsewhere. */
export const extensions = defineExtension((api, brain, { request, tools }) => {
  api.on('before_agent_start', async () => {
    if (Object.keys(tools).length === 0) return
    const { primary } = placeOf()
    // The Bot's own folder is made when it is needed.
    if (primary === homeFolder(brain.dataDir, request.bot.id)) return
    const { groupId } = request.cause ?? {}
    if (groupId && primary === groupHomeFolder(brain.dataDir, groupId)) await mkdir(primary, { recursive: true, mode: 0o700 })
    const found = await stat(primary).catch(() => undefined)
    if (!found?.isDirectory()) throw new AgentError('workplace_unavailable')
  })

  function placeOf(): Workplace {
    try {
      return workplaceOf(brain, request)
    } catch {
      throw new AgentError('workplace_unavailable')
    }
  }
})
