import type { PreviewFile, PreviewSource } from '#contract/preview/methods.ts'

import type { BrainPeer } from '../base/rpc.ts'

const READ_MS = 35_000

type ReadParams = PreviewSource & { requestId: string; expectedRevision?: string }

/** A long file comes in parts, between which everything else gets its turn. */
export async function readFile(peer: BrainPeer, params: ReadParams, signal: AbortSignal): Promise<PreviewFile> {
  const limits = { signal, timeoutMs: READ_MS }
  const { length = 0, ...file } = await peer.call('preview.read', params, limits)
  let content = file.text ?? file.data ?? ''
  while (content.length < length) {
    const { part } = await peer.call('preview.readOn', { requestId: params.requestId, from: content.length }, limits)
    if (part === '') throw new Error('The file ended early')
    content += part
  }
  return { ...file, ...(file.text === undefined ? { data: content } : { text: content }) }
}
