import { type Brain, defineService } from '../../brain.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { Recorder } from './recorder.ts'
import { Versions } from './versions.ts'

/** Pages that show a turn read it anew each time they hear of it. */
const TELL_MS = 1000

/** Remembers what runs did to files, so that people can see it and take it back. */
class Checkpoints {
  readonly #brain: Brain
  readonly #versions: Versions
  readonly #recorders = new WeakMap<RunContext, Recorder>()

  constructor(brain: Brain) {
    this.#brain = brain
    this.#versions = new Versions(brain.dataDir)
  }

  recorderOf(run: RunContext): Recorder {
    const known = this.#recorders.get(run)
    if (known) return known
    const recorder = new Recorder(this.#brain, this.#versions, run, this.#teller(run))
    this.#recorders.set(run, recorder)
    return recorder
  }

  /** Tells of a run's changes at once and then no more than once a second; the last one is always told. */
  #teller({ id: runId, request }: RunContext): () => void {
    const groupId = request.cause?.groupId
    const conversationKey = groupId ? `group:${groupId}` : `dm:${request.bot.id}`
    let timer: NodeJS.Timeout | undefined
    let isWaiting = false
    const tell = (): void => {
      if (this.#brain.stopping.aborted) return
      this.#brain.emit('changes.changed', { conversationKey, topicId: request.topicId, runId, reason: 'turn' })
      isWaiting = false
      timer = setTimeout(() => {
        timer = undefined
        if (isWaiting) tell()
      }, TELL_MS).unref()
    }
    return () => {
      if (timer) isWaiting = true
      else tell()
    }
  }
}

export const services = defineService((brain) => new Checkpoints(brain))
