import { promisify } from 'node:util'
import { gzip } from 'node:zlib'

import type { PreviewFile } from '#contract/preview/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { defineService } from '../../brain.ts'

/** As much as travels at once: a longer message would hold up all others on its way. */
const PART = 1024 * 1024

/** A page that went away asks for no more. */
const KEEP_MS = 30_000

const compress = promisify(gzip)

/** Files that are given out in parts. Each is kept until its last part has gone. */
class LongFiles {
  readonly #held = new Map<string, { content: string; left: number; timer: NodeJS.Timeout }>()

  async begin(requestId: string, file: PreviewFile): Promise<PreviewFile> {
    const { text, ...rest } = file
    if ((text ?? file.data ?? '').length <= PART) return file
    return this.#hold(requestId, text === undefined ? file : { ...rest, packed: true, data: (await compress(text, { level: 1 })).toString('base64') })
  }

  #hold(requestId: string, file: PreviewFile): PreviewFile {
    const { data: content = '' } = file
    if (content.length <= PART) return file
    this.#held.set(requestId, { content, left: content.length - PART, timer: setTimeout(() => this.release(requestId), KEEP_MS) })
    return { ...file, data: content.slice(0, PART), length: content.length }
  }

  part(requestId: string, from: number): string {
    const held = this.#held.get(requestId)
    if (!held) throw new RpcError(RpcErrorCodes.invalidParams, 'preview_failed')
    held.timer.refresh()
    const part = held.content.slice(from, from + PART)
    held.left -= part.length
    if (held.left <= 0) this.release(requestId)
    return part
  }

  release(requestId: string): void {
    clearTimeout(this.#held.get(requestId)?.timer)
    this.#held.delete(requestId)
  }

  dispose(): void {
    for (const requestId of this.#held.keys()) this.release(requestId)
  }
}

export const longFiles = defineService((brain) => {
  const files = new LongFiles()
  brain.onStop(async () => files.dispose())
  return files
})
