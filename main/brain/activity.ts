import type { BrainWakeControl, BrainWakeResult } from '#contract/brain/wake.ts'
import { Emitter } from '#platform/base/event.ts'

/** Who decides whether the brain may be put to sleep. */
type SleepJudge = (control: BrainWakeControl) => Promise<BrainWakeResult>

const neverSleeps: SleepJudge = async () => ({
  report: { phase: 'working', plan: null, idleSince: null, canSleep: false, blockers: ['unavailable'] },
})

/**
 * Where every part of the brain tells that it is at work, and learns what the desktop says to all of them. The owner's
 * signals for routines come through `host.routines.onControl`.
 */
export class Activity {
  readonly #work = new Set<object>()
  readonly #awake = new Emitter<boolean>()
  readonly #paths = new Emitter<readonly string[]>()
  readonly #clients = new Emitter<boolean>()
  #keepingAwake = 0
  #lastEnd = performance.now()
  #terminalPath: readonly string[] = []
  #hasClient: boolean
  /** Whoever plans what is to wake the brain puts itself here. */
  judgeSleep = neverSleeps

  constructor(hasClient: boolean) {
    this.#hasClient = hasClient
  }

  /** Says that something goes on until the returned function is called; `keepsAwake` when the computer must not sleep meanwhile. */
  begin({ keepsAwake = false } = {}): () => void {
    const work = {}
    this.#work.add(work)
    if (keepsAwake && ++this.#keepingAwake === 1) this.#awake.fire(true)
    return () => {
      if (!this.#work.delete(work)) return
      this.#lastEnd = performance.now()
      if (keepsAwake && --this.#keepingAwake === 0) this.#awake.fire(false)
    }
  }

  /** For how long nothing has been going on. */
  quietForMs(): number {
    return this.#work.size === 0 ? performance.now() - this.#lastEnd : 0
  }

  /** Whether some work needs the computer awake. */
  readonly onAwake = this.#awake.event

  /** Where the person's terminal looks for programs. */
  get terminalPath(): readonly string[] {
    return this.#terminalPath
  }

  readonly onTerminalPath = this.#paths.event

  setTerminalPath(path: readonly string[]): void {
    this.#terminalPath = path
    this.#paths.fire(path)
  }

  /** Whether an interface is attached. */
  get hasClient(): boolean {
    return this.#hasClient
  }

  readonly onClient = this.#clients.event

  setClient(isAttached: boolean): void {
    if (isAttached === this.#hasClient) return
    this.#hasClient = isAttached
    this.#clients.fire(isAttached)
  }
}
