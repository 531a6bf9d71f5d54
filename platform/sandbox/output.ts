import type { SandboxOptions } from './sandbox.types.ts'

/** In one stream, what a command prints stays in the order in which it wrote it. */
export const withOneOutput = (command: string, { onErrors }: Pick<SandboxOptions, 'onErrors'>): string => (onErrors ? command : `exec 2>&1; ${command}`)

/** Keeps the beginning and the end of a text that comes in pieces and may never stop. */
export class BoundedText {
  readonly #limit: number
  #start = ''
  #end = ''
  #dropped = 0

  constructor(limit: number) {
    this.#limit = limit
  }

  add(text: string): void {
    const room = Math.ceil(this.#limit / 2) - this.#start.length
    this.#start += text.slice(0, room)
    this.#end += text.slice(Math.max(room, 0))
    // Shortened only now and then, since each time copies it.
    if (this.#end.length > 2 * this.#limit) this.#shorten()
  }

  result(): { output: string; omitted: number } {
    this.#shorten()
    const gap = this.#dropped > 0 ? `\n[… ${this.#dropped} characters left out …]\n` : ''
    return { output: this.#start + gap + this.#end, omitted: this.#dropped }
  }

  #shorten(): void {
    const surplus = this.#end.length - Math.floor(this.#limit / 2)
    if (surplus <= 0) return
    this.#dropped += surplus
    this.#end = this.#end.slice(surplus)
  }
}
