/*
 * Reads a file over the peer once the component is mounted, and again if the peer changes. The
 * read ends in one of three ways, answered, failed or aborted by the clean-up, and `isOver` lets
 * just the first of them be logged. An answer goes to `loaded` and into the state, a failure to
 * `failed`.
 */
import { useEffect, useRef, useState } from 'react'

import type { PreviewFile, PreviewSource } from '#contract/preview/methods.ts'
import { RpcError } from '#contract/rpc/errors.ts'

import { useRpc } from '../base/rpc.ts'
import { logPreview, since } from './log.ts'
import { readFile } from './readFile.ts'

const CANCEL_MS = 3000

interface PreviewRequest {
  source: PreviewSource
  /** What the file must still be. */
  revision: string | undefined
  loaded: (file: PreviewFile) => void
  failed: (reason: string) => void
}

/** Reads a file, for as long as somebody waits for it. */
export function usePreviewFile(request: PreviewRequest): PreviewFile | undefined {
  const { peer } = useRpc()
  const [file, setFile] = useState<PreviewFile>()
  // Keeps the request of the first render: a later source or callback is ignored, so another file
  // needs a new mount.
  const first = useRef(request)
  useEffect(() => {
    if (!peer) return
    const { source, revision, loaded, failed } = first.current
    const reading = new AbortController()
    const requestId = crypto.randomUUID()
    const start = performance.now()
    let isOver = false
    const end = (kind: string, outcome: 'ok' | 'aborted' | 'preview_failed'): void => {
      isOver = true
      logPreview({ event: 'rpc', kind, outcome, durationMs: since(start) })
    }
    const params = { ...source, requestId, ...(revision !== undefined && { expectedRevision: revision }) }
    readFile(peer, params, reading.signal).then(
      (answer) => {
        // The clean-up may have come first; a late answer then changes nothing.
        if (isOver) return
        end(answer.kind, 'ok')
        loaded(answer)
        setFile(answer)
      },
      (failure: unknown) => {
        if (isOver) return
        end('unknown', 'preview_failed')
        failed(failure instanceof RpcError ? failure.message : 'preview_failed')
      },
    )
    return () => {
      if (isOver) return
      end('unknown', 'aborted')
      reading.abort()
      // Tells the other side by the same id that the file isn't wanted. Nothing here depends on
      // the reply, so its failure is swallowed.
      peer.call('preview.cancel', { requestId }, { timeoutMs: CANCEL_MS }).catch(() => {})
    }
  }, [peer])
  return file
}
