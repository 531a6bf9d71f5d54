import { Emitter } from '../../base/event.ts'
import type { ShellTheme } from '../api.ts'
import type { Surroundings } from './surroundings.ts'

/** Whether pages are dark: as the system is, which they report, or as the application wants them. */
export class Theme implements ShellTheme {
  readonly #surroundings: Surroundings
  readonly #change = new Emitter<void>()
  readonly #sourceChange = new Emitter<void>()
  readonly onChange = this.#change.event
  /** For pages, which follow the source themselves. */
  readonly onSourceChange = this.#sourceChange.event
  #source: ShellTheme['source'] = 'system'

  constructor(surroundings: Surroundings) {
    this.#surroundings = surroundings
  }

  get dark(): boolean {
    return this.#source === 'system' ? (this.#surroundings.facts.dark ?? false) : this.#source === 'dark'
  }

  get source(): ShellTheme['source'] {
    return this.#source
  }

  set source(source: ShellTheme['source']) {
    if (source === this.#source) return
    this.#changed(() => (this.#source = source))
    this.#sourceChange.fire()
  }

  /** A page sees the system's appearance only while it isn't told another one. */
  report(dark: boolean): void {
    if (this.#source === 'system') this.#changed(() => this.#surroundings.learn({ dark }))
  }

  #changed(change: () => void): void {
    const before = this.dark
    change()
    if (this.dark !== before) this.#change.fire()
  }
}
