import { randomUUID } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'

interface Copy<Facts> {
  readonly id: string
  readonly folder: string
  readonly expiresAt: string
  readonly facts: Facts
}

/** Copies of what the person picked, each in a folder of its own until something takes it over, or for a while. */
export class Copies<Facts> {
  readonly #parent: string
  readonly #keptMs: number
  readonly #held = new Map<string, Copy<Facts>>()

  constructor(parent: string, keptMs: number) {
    this.#parent = parent
    this.#keptMs = keptMs
  }

  /** `fill` makes the folder; when it fails, nothing stays. */
  async make(fill: (folder: string) => Promise<Facts>): Promise<Copy<Facts>> {
    await this.#dropOld()
    const id = randomUUID()
    const folder = join(this.#parent, id)
    try {
      const facts = await fill(folder)
      const copy = { id, folder, facts, expiresAt: new Date(Date.now() + this.#keptMs).toISOString() }
      this.#held.set(id, copy)
      return copy
    } catch (error) {
      await rm(folder, { recursive: true, force: true })
      throw error
    }
  }

  get(id: string): Copy<Facts> | undefined {
    const copy = this.#held.get(id)
    return copy && Date.parse(copy.expiresAt) > Date.now() ? copy : undefined
  }

  /** For whoever moves the folder away; what failed can be given back. */
  take(id: string): Copy<Facts> | undefined {
    const copy = this.get(id)
    this.#held.delete(id)
    return copy
  }

  giveBack(copy: Copy<Facts>): void {
    this.#held.set(copy.id, copy)
  }

  async drop(isUnwanted: (copy: Copy<Facts>) => boolean): Promise<void> {
    const unwanted = [...this.#held.values()].filter(isUnwanted)
    for (const { id } of unwanted) this.#held.delete(id)
    await Promise.all(unwanted.map(({ folder }) => rm(folder, { recursive: true, force: true })))
  }

  #dropOld(): Promise<void> {
    return this.drop(({ id }) => !this.get(id))
  }
}
