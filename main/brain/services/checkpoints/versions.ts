import { createHash } from 'node:crypto'
import { readdir, readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'

import { writePrivateFile } from '#platform/base/privateFile.ts'
import { unlessMissing } from '#platform/base/systemError.ts'

export interface RunOfBot {
  readonly runId: string
  readonly botId: string
}

/** What files held before and after runs changed them, each content in a file named by its digest. They go with their run. */
export class Versions {
  readonly #dataDir: string

  constructor(dataDir: string) {
    this.#dataDir = dataDir
  }

  /** Where a content lies, whether it was kept or not; nothing for a file that wasn't there. */
  file(run: RunOfBot, digest: string): string
  file(run: RunOfBot, digest: string | null): string | undefined
  file(run: RunOfBot, digest: string | null): string | undefined {
    return digest === null ? undefined : join(this.#folder(run), digest)
  }

  async save(run: RunOfBot, bytes: Uint8Array): Promise<string> {
    const digest = createHash('sha256').update(bytes).digest('hex')
    // A power cut can leave a file without its content.
    if ((await this.size(run, digest)) !== bytes.length) await writePrivateFile(this.file(run, digest), bytes)
    return digest
  }

  /** Nothing of what was not kept, or has been damaged since: that must not take the place of anybody's file. */
  async read(run: RunOfBot, digest: string): Promise<Buffer | undefined> {
    const bytes = await unlessMissing(readFile(this.file(run, digest)))
    const found = bytes && Buffer.from(await crypto.subtle.digest('SHA-256', bytes)).toString('hex')
    return found === digest ? bytes : undefined
  }

  async size(run: RunOfBot, digest: string): Promise<number | undefined> {
    return (await unlessMissing(stat(this.file(run, digest))))?.size
  }

  /** Where a restore puts the files that it replaces. */
  replacedFolder(run: RunOfBot, restoreId: string): string {
    return join(this.#folder(run), 'replaced', restoreId)
  }

  /** All runs of which anything is kept. */
  async *runs(): AsyncGenerator<RunOfBot> {
    const bots = join(this.#dataDir, 'bots')
    for (const botId of (await unlessMissing(readdir(bots))) ?? []) {
      for (const runId of (await unlessMissing(readdir(join(bots, botId, 'versions')))) ?? []) yield { botId, runId }
    }
  }

  async remove(run: RunOfBot): Promise<void> {
    await rm(this.#folder(run), { recursive: true, force: true })
  }

  #folder({ botId, runId }: RunOfBot): string {
    return join(this.#dataDir, 'bots', botId, 'versions', runId)
  }
}
