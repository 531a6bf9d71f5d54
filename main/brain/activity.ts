import type { BrainWakeControl, BrainWakeResult } from '#contract/brain/wake.ts'
import type { KeepAwakeRequest } from '#contract/routines/power.ts'
import { Emitter, type Event } from '#platform/base/event.ts'

/** Whether the computer has to stay awake, and for what. */
export type Wakefulness = Pick<KeepAwakeRequest, 'mode' | 'reason'>

const asleep: Wakefulness = { mode: 'never', reason: 'none' }
/** The stronger last. */
const modes = ['never', 'on_ac', 'always']
const reasons = ['none', 'waiting', 'upcoming', 'running']
const strength = ({ mode, reason }: Wakefulness): number => modes.indexOf(mode) * reasons.length + reasons.indexOf(reason)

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
  readonly #work = new Set<{ readonly awake: Wakefulness }>()
  readonly #awake: Emitter<Wakefulness>
  readonly #paths: Emitter<readonly string[]>
  readonly #clients: Emitter<boolean>
  #lastEnd = performance.now()
  #terminalPath: readonly string[] = []
  #hasClient: boolean
  /** Whoever plans what is to wake the brain puts itself here. */
  judgeSleep = neverSleeps

  /** `failed` hears of listeners that do. */
  constructor(hasClient: boolean, failed: (error: unknown) => void) {
    this.#hasClient = hasClient
    this.#awake = new Emitter(failed)
    this.#paths = new Emitter(failed)
    this.#clients = new Emitter(failed)
  }

  /** Says that something goes on until the returned function is called, and whether the computer must not sleep meanwhile. */
  begin(awake = asleep): () => void {
    const work = { awake }
    this.#changeWork(() => this.#work.add(work))
    return () => {
      if (!this.#work.has(work)) return
      this.#changeWork(() => this.#work.delete(work))
      this.#lastEnd = performance.now()
    }
  }

  /** For how long nothing has been going on. */
  quietForMs(): number {
    return this.#work.size === 0 ? performance.now() - this.#lastEnd : 0
  }

  /** What the work of this moment needs together. */
  get awake(): Wakefulness {
    return Array.from(this.#work, ({ awake }) => awake).reduce((most, each) => (strength(each) > strength(most) ? each : most), asleep)
  }

  get onAwake(): Event<Wakefulness> {
    return this.#awake.event
  }

  /** Where the person's terminal looks for programs. */
  get terminalPath(): readonly string[] {
    return this.#terminalPath
  }

  get onTerminalPath(): Event<readonly string[]> {
    return this.#paths.event
  }

  setTerminalPath(path: readonly string[]): void {
    this.#terminalPath = path
    this.#paths.fire(path)
  }

  /** Whether an interface is attached. */
  get hasClient(): boolean {
    return this.#hasClient
  }

  get onClient(): Event<boolean> {
    return this.#clients.event
  }

  setClient(isAttached: boolean): void {
    if (isAttached === this.#hasClient) return
    this.#hasClient = isAttached
    this.#clients.fire(isAttached)
  }

  #changeWork(change: () => void): void {
    const before = strength(this.awake)
    change()
    const { awake } = this
    if (strength(awake) !== before) this.#awake.fire(awake)
  }
}
