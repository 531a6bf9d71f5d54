/*
 * Collects one command's stored output over RPC and gives the caller a WholeLog that grows as
 * parts arrive. Each answer names the offset of the next part, and null ends the loop, so state
 * goes from 'reading' to 'done', or to 'missing' or 'failed'. A new peer, run or tool call aborts
 * the old reading and starts again at offset 0.
 */
import { useEffect, useState } from 'react'

import type { Methods } from '#contract/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { Result } from '#contract/rpc/tables.ts'

import { useRpc } from '../../base/rpc.ts'

export interface WholeLog {
  text: string
  state: 'reading' | 'done' | 'missing' | 'failed'
  /** The command put out more than was kept. */
  truncated: boolean
}

type LogPart = Result<typeof Methods, 'runs.readLog'>

const READ_MS = 22_000
const nothing: WholeLog = { text: '', state: 'reading', truncated: false }

/** Reads a log part by part until its end. */
export function useWholeLog(runId: string, toolCallId: string | undefined): WholeLog {
  const { peer } = useRpc()
  const [log, setLog] = useState(nothing)
  useEffect(() => {
    const reading = new AbortController()
    const { signal } = reading
    const readAll = async (): Promise<void> => {
      let read = nothing
      try {
        if (!peer) throw new Error('No brain')
        for (let offset: number | null = 0; offset !== null; ) {
          const part: LogPart = await peer.call('runs.readLog', { runId, ...(toolCallId && { toolCallId }), offset }, { signal, timeoutMs: READ_MS })
          // The cursor has to echo the offset asked for and then move forward, or the loop could
          // read one part forever: after offset 100, a nextOffset of 100 ends as 'failed'.
          if (part.offset !== offset || (part.nextOffset !== null && part.nextOffset <= offset)) throw new Error('Invalid log cursor')
          offset = part.nextOffset
          read = { text: read.text + part.text, state: offset === null ? 'done' : 'reading', truncated: part.truncated }
          if (!signal.aborted) setLog(read)
        }
      } catch (error) {
        const isMissing = error instanceof RpcError && error.code === RpcErrorCodes.runLogMissing
        // Parts read before the failure stay in the text; only the state changes.
        if (!signal.aborted) setLog({ ...read, state: isMissing ? 'missing' : 'failed' })
      }
    }
    void readAll()
    return () => reading.abort()
  }, [peer, runId, toolCallId])
  return log
}
