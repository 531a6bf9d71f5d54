import { randomUUID } from 'node:crypto'

const MAX_DROPS = 8
const LIFETIME_MS = 30_000

/** Paths of files that were dropped on the page, kept for one take by id: the page itself never names a path to the brain. */
export class SkillDrops {
  readonly #drops = new Map<string, { paths: string[]; expiresAt: number }>()

  /** The drop's id, or null while too many others wait. */
  add(paths: string[]): string | null {
    const now = Date.now()
    for (const [id, { expiresAt }] of this.#drops) if (expiresAt <= now) this.#drops.delete(id)
    if (this.#drops.size >= MAX_DROPS) return null
    const id = randomUUID()
    this.#drops.set(id, { paths, expiresAt: now + LIFETIME_MS })
    return id
  }

  take(id: string): string[] | null {
    const drop = this.#drops.get(id)
    this.#drops.delete(id)
    return drop && drop.expiresAt > Date.now() ? drop.paths : null
  }

  clear(): void {
    this.#drops.clear()
  }
}
