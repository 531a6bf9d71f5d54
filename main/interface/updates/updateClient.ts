import { createHash } from 'node:crypto'
import { renameSync, rmSync } from 'node:fs'
import { open } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { type Agent, get } from 'node:https'
import { text } from 'node:stream/consumers'

import { type ReleaseBuild, type UpdateManifest, UpdateManifestSchema } from '#contract/app/release.ts'

export interface UpdateClientOptions {
  /** The HTTPS folder that the publisher keeps "release.json" in. */
  feed: string
  userAgent: string
  build: ReleaseBuild
  connect: (signal: AbortSignal) => Promise<Agent>
  /** The file that an update replaces, where this build is a single one. */
  image: string | undefined
}

const IDLE_MS = 30_000
const MAX_MANIFEST = 200_000
const MAX_REDIRECTS = 5

/** Reads the publisher's feed, and brings the file that it names in place of the running one. */
export class UpdateClient {
  readonly #options: UpdateClientOptions

  constructor(options: UpdateClientOptions) {
    this.#options = options
  }

  /** The newest release, if the feed has one for this kind of computer. */
  async latest(signal: AbortSignal): Promise<UpdateManifest | undefined> {
    const { feed, build } = this.#options
    const address = new URL('release.json', feed.endsWith('/') ? feed : `${feed}/`)
    const agent = await this.#options.connect(signal)
    const answer = await this.#request(address, agent, signal)
    let length = 0
    answer.on('data', (part: Buffer) => {
      length += part.length
      if (length > MAX_MANIFEST) answer.destroy(new UpdateError('feed_too_long'))
    })
    const manifest = UpdateManifestSchema.parse(JSON.parse(await text(answer)))
    return manifest.downloads[build] ? manifest : undefined
  }

  /** Puts the release beside the file that it replaces. What differs from the feed's digest is thrown away. */
  async download({ downloads, files }: UpdateManifest, progress: (percent: number) => void, signal: AbortSignal): Promise<void> {
    const { build, connect } = this.#options
    const [url, file] = [downloads[build], files[build]]
    if (!url || !file) throw new UpdateError('no_download')
    const { size, sha256 } = file
    const answer = await this.#request(new URL(url), await connect(signal), signal)
    const digest = createHash('sha256')
    let length = 0
    async function* count(): AsyncGenerator<Buffer> {
      for await (const part of answer) {
        length += part.length
        if (length > size) throw new UpdateError('wrong_size')
        digest.update(part)
        progress((length / size) * 100)
        yield part
      }
    }
    const staged = this.#staged
    const target = await open(staged, 'w', 0o755)
    try {
      await target.writeFile(count())
      if (digest.digest('hex') !== sha256) throw new UpdateError('wrong_digest')
      await target.sync()
      await target.close()
    } catch (error) {
      await target.close()
      rmSync(staged, { force: true })
      throw error
    }
  }

  /** The running program keeps the file that it was started from; the next start gets the new one. */
  install(): void {
    renameSync(this.#staged, this.#image)
  }

  get #image(): string {
    if (!this.#options.image) throw new UpdateError('not_installable')
    return this.#options.image
  }

  get #staged(): string {
    return `${this.#image}.update`
  }

  async #request(address: URL, agent: Agent, signal: AbortSignal, redirects = 0): Promise<IncomingMessage> {
    if (address.protocol !== 'https:') throw new UpdateError('insecure_address')
    const { promise, resolve, reject } = Promise.withResolvers<IncomingMessage>()
    const headers = { 'User-Agent': this.#options.userAgent }
    const request = get(address, { agent, signal, headers }, resolve)
    request.on('error', reject).setTimeout(IDLE_MS, () => request.destroy(new UpdateError('timeout')))
    const answer = await promise
    const { statusCode = 0, headers: { location } } = answer
    if (statusCode === 200) return answer
    answer.destroy()
    if (statusCode < 300 || statusCode > 399 || !location || redirects === MAX_REDIRECTS) throw new UpdateError(`status_${statusCode}`)
    return this.#request(new URL(location, address), agent, signal, redirects + 1)
  }
}

class UpdateError extends Error {
  override name = 'UpdateError'
  readonly code: string

  constructor(code: string) {
    super(code)
    this.code = code
  }
}
