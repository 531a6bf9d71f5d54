import { createHash } from 'node:crypto'
import { readFile, rm, stat } from 'node:fs/promises'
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

  async save(run: RunOfBot, bytes: Buffer): Promise<string> {
    const digest = createHash('sha256').update(bytes).digest('hex')
    const file = this.#file(run, digest)
    if (!(await unlessMissing(stat(file)))) await writePrivateFile(file, bytes)
    return digest
  }

  read(run: RunOfBot, digest: string): Promise<Buffer | undefined> {
    return unlessMissing(readFile(this.#file(run, digest)))
  }

  async remove(run: RunOfBot): Promise<void> {
    await rm(this.#folder(run), { recursive: true, force: true })
  }

  #folder({ botId, runId }: RunOfBot): string {
    return join(this.#dataDir, 'bots', botId, 'versions', runId)
  }

  #file(run: RunOfBot, digest: string): string {
    return join(this.#folder(run), digest)
  }
}
