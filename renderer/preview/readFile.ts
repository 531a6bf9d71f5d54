import type { PreviewFile, PreviewSource } from '#contract/preview/methods.ts'

import type { BrainPeer } from '../base/rpc.ts'
import { fromBase64 } from '../common/base64.ts'

const READ_MS = 35_000

type ReadParams = PreviewSource & { requestId: string; expectedRevision?: string }

/** So many parts are on their way at once: each passes through several processes, one after the other. */
const AHEAD = 6

/** A long file comes in parts, between which everything else gets its turn. */
export async function readFile(peer: BrainPeer, params: ReadParams, signal: AbortSignal): Promise<PreviewFile> {
  const limits = { signal, timeoutMs: READ_MS }
  const { length = 0, packed, data = '', ...file } = await peer.call('preview.read', params, limits)
  const parts = [data]
  const readOn = async (from: number): Promise<string> => {
    const { part } = await peer.call('preview.readOn', { requestId: params.requestId, from }, limits)
    if (part === '') throw new Error('The file ended early')
    return part
  }
  // All parts but the last are as long as the first.
  const places = Array.from({ length: Math.ceil(length / Math.max(1, data.length)) - 1 }, (_, index) => (index + 1) * data.length)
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
  if (file.text !== undefined) return file
  return { ...file, ...(packed ? { text: await unpacked(content) } : { data: content }) }
}

const unpacked = (content: string): Promise<string> =>
  new Response(new Blob([fromBase64(content)]).stream().pipeThrough(new DecompressionStream('gzip'))).text()
