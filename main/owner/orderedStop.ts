import { sleep } from '#platform/base/wait.ts'

export interface StopSteps {
  /** At once when the stop is first asked for; with the failure of a start that brought it about. */
  requested: (failure?: unknown) => void
  /** What must happen while the writer still runs. */
  prepareStop?: () => Promise<void>
  /** Fails when the writer may still be running: then nothing after it happens. */
  stopWriter: () => Promise<void>
  /** Gives the data folder free for the next owner. */
  release: () => Promise<void>
  finish: () => void | Promise<void>
  failed: (error: unknown) => void
  /** With the place of the resource in the order in which they were owned. */
  disposeTimedOut: (resource: number) => void
}

/** Ends the owner in order: each step once, in its turn, and again from the one that failed when the stop is tried again. */
export interface OwnerLifecycle {
  /** Aborts when a stop is asked for. */
  readonly signal: AbortSignal
  readonly complete: boolean
  /** Runs the start; after a failure, or a stop asked for meanwhile, it ends with the stop. */
  initialize: (start: () => Promise<void>) => Promise<void>
  /** Disposed of when the writer has stopped, the newest first. */
  own: (dispose: () => unknown) => void
  stop: () => Promise<void>
  /** Lets the answer to whoever asked go out before the steps begin. */
  requestStop: () => void
}

export const DISPOSE_DEADLINE_MS = 10_000
const RECEIPT_MS = 25

export function createBackgroundOwnerLifecycle(steps: StopSteps): OwnerLifecycle {
  const abort = new AbortController()
  const started = Promise.withResolvers<void>()
  const resources: { dispose: () => unknown; done: boolean }[] = []
  const succeeded = new Set<string>()
  let attempt: Promise<void> | undefined
  let receipt: Promise<void> | undefined
  let complete = false

  function request(failure?: unknown): void {
    if (abort.signal.aborted) return
    abort.abort(new Error('background_stopping'))
    steps.requested(failure)
  }

  async function once(step: 'prepareStop' | 'stopWriter' | 'release'): Promise<void> {
    if (succeeded.has(step)) return
    await steps[step]?.()
    succeeded.add(step)
  }

  async function run(): Promise<void> {
    await started.promise
    await once('prepareStop')
    await once('stopWriter')
    for (let index = resources.length - 1; index >= 0; index--) await disposeOf(index)
    await once('release')
    await steps.finish()
    complete = true
  }

  async function disposeOf(index: number): Promise<void> {
    const resource = resources[index]
    if (!resource || resource.done) return
    const settled = new AbortController()
    const overdue = sleep(DISPOSE_DEADLINE_MS, settled.signal).then(() => steps.disposeTimedOut(index), () => {})
    try {
      await Promise.race([resource.dispose(), overdue])
      resource.done = true
    } finally {
      settled.abort()
    }
  }

  function stop(): Promise<void> {
    request()
    if (complete) return Promise.resolve()
    attempt ??= run()
      .catch((error: unknown) => {
        steps.failed(error)
        throw error
      })
      .finally(() => {
        attempt = undefined
      })
    return attempt
  }

  return {
    signal: abort.signal,
    get complete() {
      return complete
    },
    async initialize(start) {
      let failure: unknown
      try {
        await start()
      } catch (error) {
        failure = error
        request(error)
      }
      started.resolve()
      if (abort.signal.aborted) {
        await receipt
        await stop()
      }
      if (failure !== undefined && failure !== abort.signal.reason) throw failure
    },
    own: (dispose) => void resources.push({ dispose, done: false }),
    stop,
    requestStop() {
      request()
      if (attempt || complete) return
      receipt ??= sleep(RECEIPT_MS).then(() => {
        receipt = undefined
        // Its failure is reported by the step for it.
        stop().catch(() => {})
      })
    },
  }
}
