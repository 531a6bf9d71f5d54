import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

import { Emitter } from '../../base/event.ts'
import type { Bounds } from '../api.ts'

interface Facts {
  dark?: boolean
  /** At least one. */
  workAreas?: readonly Bounds[]
}

/**
 * What only a running Chromium can tell of the desktop. A window's first colours and place are wanted before that, so the
 * last answers are kept in the data folder.
 */
export class Surroundings {
  readonly #folder: () => string
  readonly #change = new Emitter<void>()
  readonly onChange = this.#change.event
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
    this.#change.fire()
  }

  get #file(): string {
    return join(this.#folder(), 'surroundings.json')
  }

  #read(): Facts {
    try {
      const { dark, workAreas } = JSON.parse(readFileSync(this.#file, 'utf8')) as Record<string, unknown>
      return { ...(typeof dark === 'boolean' && { dark }), ...(areWorkAreas(workAreas) && { workAreas }) }
    } catch {
      return {}
    }
  }
}

/** Checked by hand: the first window waits for it, and should not wait for a schema library too. */
const areWorkAreas = (value: unknown): value is Bounds[] =>
  Array.isArray(value) &&
  value.length > 0 &&
  value.every((area: Partial<Bounds> | null) => [area?.x, area?.y, area?.width, area?.height].every((number) => typeof number === 'number'))
