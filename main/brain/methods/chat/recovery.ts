/*
 * Gathers what is known of one run for picking it up again: its status, whether its session can be
 * read and how many entries that has, what recovery says about continuing it, and the state of its
 * file checkpoint if there is one.
 */
import { join } from 'node:path'

import type { ChatRecovery } from '#contract/chat/recovery.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { readSessionFile } from '#platform/agent/sessionFile.ts'

import { services as executionOf } from '../../services/execution/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { store, dataDir } = brain
  const { recovery } = executionOf(brain)
  return {
    'chat.recovery': async ({ botId, conversationId, runId }): Promise<ChatRecovery> => {
      const run = store.runs.get(runId)
      // A run of another Bot or conversation gets the same error as one that does not exist.
      if (run?.botId !== botId || run.conversationId !== conversationId) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_run')
      // The stored path is relative to the data folder. A run without a path and a file that
      // yields no session both end as missing.
      const session = run.sessionFile === null ? undefined : await readSessionFile(join(dataDir, run.sessionFile))
      const files = store.fileCheckpoints.capture(runId)
      return {
        run: { status: run.status },
        session: session ? { state: 'available', entryCount: session.entries.length } : { state: 'missing' },
        continuation: recovery.stateOf(run),
        ...(files && { fileCheckpoint: { state: files.state } }),
      }
    },
  }
})
