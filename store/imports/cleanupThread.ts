import { once } from 'node:events'
import { Worker } from 'node:worker_threads'

import type { CleanupRequest, CleanupResult, CleanupStep } from './cleanupRequest.ts'

type Resolvers = PromiseWithResolvers<CleanupResult>

/** The clean-up's thread as its owner sees it: steps are done one after the other, in the order in which they were asked. */
export class CleanupThread {
  readonly #worker: Worker
  readonly #waiting: Resolvers[] = []
  #failure: Error | undefined

  /** `program` is the file of the thread's code. */
  constructor(program: string | URL, databaseFile: string) {
    this.#worker = new Worker(program, { workerData: databaseFile })
    this.#worker.on('message', (result: CleanupResult) => this.#waiting.shift()?.resolve(result))
    this.#worker.on('error', (error) => this.#end(error instanceof Error ? error : new Error(String(error))))
    this.#worker.on('exit', () => this.#end(new Error('import_cleanup_ended')))
  }

  async run(step: CleanupStep): Promise<CleanupResult> {
    if (this.#failure) throw this.#failure
    const answer = Promise.withResolvers<CleanupResult>()
    this.#waiting.push(answer)
    this.#post(step)
    return answer.promise
  }

  /** Ends the thread after the steps that were asked for. */
  async close(): Promise<void> {
    if (this.#failure) return
    const ended = once(this.#worker, 'exit')
    this.#post({ kind: 'close' })
    await ended
  }

  #post(request: CleanupRequest): void {
    this.#worker.postMessage(request)
  }

  #end(error: Error): void {
    this.#failure ??= error
    for (const { reject } of this.#waiting.splice(0)) reject(this.#failure)
  }
}
