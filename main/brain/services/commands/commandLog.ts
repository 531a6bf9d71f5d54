import { mkdir, open, type FileHandle } from 'node:fs/promises'
import { dirname } from 'node:path'

import { BoundedText } from '#platform/sandbox/output.ts'

import { commands as words } from '../../words/commands.ts'

const MIB = 1024 * 1024
/** A longer log keeps its beginning up to here, then tells that something is missing, and goes on with the latest output. */
export const KEPT_BEGINNING = MIB
const KEPT_END = 2 * MIB
const MAX_SIZE = 5 * MIB
/** What a command prints while the disk is busy. */
const MAX_WAITING = MIB

/** The output of one command in a file that never outgrows its limit. */
export class CommandLog {
  readonly path: string
  readonly #file: FileHandle
  readonly #failed: (error: unknown) => void
  #size = 0
  #waiting: BoundedText | undefined
  #writing: Promise<void> | undefined

  private constructor(path: string, file: FileHandle, failed: (error: unknown) => void) {
    this.path = path
    this.#file = file
    this.#failed = failed
  }

  /** A log that can't be written any more is told to `failed` and ends where it is; the command goes on. */
  static async create(path: string, failed: (error: unknown) => void): Promise<CommandLog> {
    await mkdir(dirname(path), { recursive: true, mode: 0o700 })
    return new CommandLog(path, await open(path, 'wx+', 0o600), failed)
  }

  add(text: string): void {
    this.#waiting ??= new BoundedText(MAX_WAITING)
    this.#waiting.add(text)
    this.#writing ??= this.#write()
  }

  async close(): Promise<void> {
    await this.#writing
    await this.#file.close()
  }

  async #write(): Promise<void> {
    try {
      while (this.#waiting) {
        const { output } = this.#waiting.result()
        this.#waiting = undefined
        await this.#append(Buffer.from(output))
      }
      this.#writing = undefined
    } catch (error) {
      // It stays set, so that nothing is written after a gap that nobody would see.
      this.#failed(error)
    }
  }

  async #append(bytes: Buffer): Promise<void> {
    if (this.#size + bytes.length > MAX_SIZE) await this.#shorten()
    await this.#file.write(bytes, 0, bytes.length, this.#size)
    this.#size += bytes.length
  }

  async #shorten(): Promise<void> {
    const end = Buffer.alloc(KEPT_END)
    const { bytesRead } = await this.#file.read(end, 0, KEPT_END, this.#size - KEPT_END)
    const latest = end.subarray(end.indexOf('\n') + 1, bytesRead)
    const rest = Buffer.concat([Buffer.from(words.logGap), latest])
    await this.#file.truncate(KEPT_BEGINNING)
    await this.#file.write(rest, 0, rest.length, KEPT_BEGINNING)
    this.#size = KEPT_BEGINNING + rest.length
  }
}
