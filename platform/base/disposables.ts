/** What one owner has opened, closed together and newest first. Adding to a closed owner closes at once. */
export class Disposables {
  #disposers: (() => void)[] | undefined = []

  get disposed(): boolean {
    return this.#disposers === undefined
  }

  add(...disposers: (() => void)[]): void {
    if (this.#disposers) this.#disposers.push(...disposers)
    else for (const dispose of disposers) dispose()
  }

  dispose(): void {
    const disposers = this.#disposers
    this.#disposers = undefined
    const failures: unknown[] = []
    for (const dispose of disposers?.reverse() ?? []) {
      try {
        dispose()
      } catch (error) {
        failures.push(error)
      }
    }
    if (failures.length > 0) throw new AggregateError(failures, 'Disposal failed')
  }
}
