import { errorCode } from '#platform/base/systemError.ts'

import type { Brain } from '../../brain.ts'
import { dateText } from '../../engine/prompt.ts'
import type { RunContext } from '../../engine/runContext.ts'
import { workplaceOf } from '../../tools/workplace.ts'
import { facts as words } from '../../words/facts.ts'

/** A text for the model of a run; an empty one when there is nothing to tell. */
type Fact = (run: RunContext) => string | Promise<string>

/** What Bots are told without asking. Whoever knows something that they need adds it here. */
export class Facts {
  readonly #brain: Brain
  readonly #blocks = new Map<string, Fact>()
  readonly #states: ((run: RunContext) => string)[] = []

  constructor(brain: Brain) {
    this.#brain = brain
    this.addBlock('workplace', ({ request }) => words.workplace(workplaceOf(brain, request)))
    this.addState(() => dateText(new Date()))
  }

  /** What holds for a whole run; the model reads it again only when it has changed. */
  addBlock(name: string, fact: Fact): void {
    this.#blocks.set(name, fact)
  }

  /** What may change at any moment, in a few words. Asked before each request, so it has to be quick. */
  addState(state: (run: RunContext) => string): void {
    this.#states.push(state)
  }

  /** By name. What can't be told now is left out, and the model goes by what it knows. */
  async blocks(run: RunContext): Promise<ReadonlyMap<string, string>> {
    const told = await Promise.all([...this.#blocks].map(async ([name, fact]) => {
      try {
        return [[name, this.#brain.store.redact((await fact(run)).trim())] as const]
      } catch (error) {
        this.#brain.logger.warn({ module: 'run', event: 'fact_failed', fact: name, code: errorCode(error) })
        return []
      }
    }))
    return new Map(told.flat())
  }

  state(run: RunContext): string {
    return this.#states.map((state) => state(run)).filter(Boolean).join('\n')
  }
}
