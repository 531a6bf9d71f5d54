import type { PreviewFile, PreviewSource } from '#contract/preview/methods.ts'

import type { BrainPeer } from '../base/rpc.ts'

const READ_MS = 35_000

type ReadParams = PreviewSource & { requestId: string; expectedRevision?: string }

/** So many parts are on their way at once: each passes through several processes, one after the other. */
const AHEAD = 6

/** A long file comes in parts, between which everything else gets its turn. */
export async function readFile(peer: BrainPeer, params: ReadParams, signal: AbortSignal): Promise<PreviewFile> {
  const limits = { signal, timeoutMs: READ_MS }
  const { length = 0, ...file } = await peer.call('preview.read', params, limits)
  const first = file.text ?? file.data ?? ''
  const parts = [first]
  const readOn = async (from: number): Promise<string> => {
    const { part } = await peer.call('preview.readOn', { requestId: params.requestId, from }, limits)
    if (part === '') throw new Error('The file ended early')
    return part
  }
  // All parts but the last are as long as the first.
  const places = Array.from({ length: Math.ceil(length / Math.max(1, first.length)) - 1 }, (_, index) => (index + 1) * first.length)
  const coming: Promise<string>[] = []
  for (const from of places) {
    const next = readOn(from)
    // One failure tells enough.
    next.catch(() => {})
    coming.push(next)
    if (coming.length >= AHEAD) parts.push((await coming.shift()) ?? '')
  }
  parts.push(...(await Promise.all(coming)))
  const content = parts.join('')
  return { ...file, ...(file.text === undefined ? { data: content } : { text: content }) }
}
