/*
 * Reads the command log of a run in parts, or has the host reveal or open it. Each method first
 * finds the files through the Bot that the run belongs to. For revealing and opening, that Bot's
 * log folder goes along as the only allowed root.
 */
import { dirname } from 'node:path'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { commandLogFolder, findLogFiles } from '../../services/commands/logFiles.ts'
import { readLogPart } from '../../services/commands/readLog.ts'
import { defineMethods } from '../handlers.ts'

const MAX_PART = 256 * 1024

export const methods = defineMethods(({ store, dataDir, host }) => {
  const find = async ({ runId, toolCallId }: { runId: string; toolCallId?: string | undefined }): Promise<{ files: [string, ...string[]]; allowedRoots: string[] }> => {
    const botId = store.runs.get(runId)?.botId
    // An unknown run skips the search and ends in the same error as a run without a log. Taking
    // the first file apart proves to the type check that the list returned isn't empty.
    const [first, ...others] = botId === undefined ? [] : await findLogFiles(dataDir, { botId, runId }, toolCallId)
    if (botId === undefined || first === undefined) throw new RpcError(RpcErrorCodes.runLogMissing, 'run_log_missing')
    return { files: [first, ...others], allowedRoots: [commandLogFolder(dataDir, botId)] }
  }
  return {
    'runs.readLog': async ({ offset = 0, limit = MAX_PART, ...log }) => {
      const { files } = await find(log)
      // What else is known about the part is passed on as it was read, before redaction changes
      // the text.
      const { text, ...part } = await readLogPart(files, offset, limit)
      // Secrets that were learned since are taken out, too, and what stands for them may be longer.
      return { ...part, offset, text: store.redact(text).slice(0, MAX_PART) }
    },
    'runs.revealLog': async (log, { signal }) => {
      const { files: [path, ...others], allowedRoots } = await find(log)
      // Several files have no single path to show, so their folder is revealed instead.
      await host.revealPath({ path: others.length > 0 ? dirname(path) : path, allowedRoots }, signal)
      return null
    },
    'runs.openLog': async (log, { signal }) => {
      const { files: [path], allowedRoots } = await find(log)
      // However many files there are, the first one found is opened.
      await host.openPath({ path, allowedRoots }, signal)
      return null
    },
  }
})
