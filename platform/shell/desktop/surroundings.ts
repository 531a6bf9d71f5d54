import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

import { z } from 'zod'

const AreaSchema = z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() })
const FactsSchema = z.object({ dark: z.boolean().optional(), workAreas: z.array(AreaSchema).min(1).optional() })

type Facts = z.infer<typeof FactsSchema>

/**
 * What only a running Chromium can tell of the desktop. A window's first colours and place are wanted before that, so the
 * last answers are kept in the data folder.
 */
export class Surroundings {
  readonly #folder: () => string
  #facts: Facts | undefined

  constructor(folder: () => string) {
    this.#folder = folder
  }

  get facts(): Facts {
    this.#facts ??= this.#read()
    return this.#facts
  }

  learn(news: Facts): void {
    const facts = { ...this.facts, ...news }
    if (JSON.stringify(facts) === JSON.stringify(this.#facts)) return
    this.#facts = facts
    try {
      mkdirSync(this.#folder(), { recursive: true, mode: 0o700 })
      writeFileSync(this.#file, JSON.stringify(facts), { mode: 0o600 })
    } catch {
      // The next start asks again.
    }
  }

  get #file(): string {
    return join(this.#folder(), 'surroundings.json')
  }

  #read(): Facts {
    try {
      return FactsSchema.parse(JSON.parse(readFileSync(this.#file, 'utf8')))
    } catch {
      return {}
    }
  }
}
