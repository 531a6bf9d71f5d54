import { isInside } from '#platform/base/isInside.ts'
import { untilAborted } from '#platform/base/wait.ts'

interface Call {
  readonly botId: string
  readonly folders: readonly string[]
  readonly begin: () => void
}

/** Lets only one Bot at a time write in a folder: what each of them did there can then be told apart, and taken back. */
export class FolderTurns {
  /** Those that write and those that wait, in the order in which they came. */
  readonly #calls: Call[] = []

  /**
   * Waits until no other Bot writes in the folders, given by their real paths, or until the signal aborts. What this gives
   * lets the next one begin. `onWait` hears for which Bot it waits.
   */
  async take(botId: string, folders: readonly string[], signal: AbortSignal, onWait: (botId: string) => void): Promise<() => void> {
    const { promise, resolve: begin } = Promise.withResolvers<void>()
    const call = { botId, folders, begin }
    this.#calls.push(call)
    const other = this.#inTheWayOf(call)
    if (other) {
      onWait(other.botId)
      await untilAborted(promise, signal).catch(() => {})
    }
    return () => this.#end(call)
  }

  #end(call: Call): void {
    const index = this.#calls.indexOf(call)
    if (index === -1) return
    this.#calls.splice(index, 1)
    for (const next of this.#calls) if (!this.#inTheWayOf(next)) next.begin()
  }

  /** One of another Bot that came earlier. */
  #inTheWayOf(call: Call): Call | undefined {
    return this.#calls.slice(0, this.#calls.indexOf(call)).find(({ botId, folders }) =>
      botId !== call.botId && folders.some((held) => call.folders.some((folder) => isInside(held, folder) || isInside(folder, held))))
  }
}
