import type { AuditEntry } from '#contract/audit/entry.ts'
import type { AuditKind } from '#contract/audit/kind.ts'
import type { AuditQuery } from '#contract/audit/methods.ts'

import { compareText } from '../common/compareText.ts'
import { type ActivityType, isShown, kindsOf } from './activityKinds.ts'

const PAGE = 200
const VISIBLE = 50
/** So often pages are read for one press, however rare what is looked for may be. */
const MAX_READS = 5

export interface AuditScope {
  type: ActivityType
  showsInternal: boolean
  botId?: string | undefined
  groupId?: string | undefined
  /** The oldest time to show. */
  from?: string | undefined
}

interface Stream {
  readonly kind: AuditKind | undefined
  buffer: AuditEntry[]
  before: string | undefined
  isOver: boolean
}

/** The newest first. */
export const compareEntries = (one: AuditEntry, other: AuditEntry): number => compareText(other.at, one.at) || compareText(other.id, one.id)

/** Reads the entries of a scope piece by piece, newest first, from one stream for each kind. */
export class AuditPager {
  readonly #read: (query: AuditQuery) => Promise<AuditEntry[]>
  readonly #scope: AuditScope
  readonly #streams: readonly Stream[]

  constructor(read: (query: AuditQuery) => Promise<AuditEntry[]>, scope: AuditScope) {
    this.#read = read
    this.#scope = scope
    this.#streams = kindsOf(scope.type).map((kind) => ({ kind, buffer: [], before: undefined, isOver: false }))
  }

  get more(): boolean {
    return this.#streams.some(({ buffer, isOver }) => buffer.length > 0 || !isOver)
  }

  /** Perhaps none, while there may still be more: then it looked through as many as one call should. */
  async next(): Promise<AuditEntry[]> {
    const unread = (): Stream[] => this.#streams.filter(({ buffer, isOver }) => buffer.length === 0 && !isOver)
    const taken: AuditEntry[] = []
    for (let reads = 0; taken.length < VISIBLE;) {
      const waiting = unread()
      if (waiting.length > 0) {
        if (reads === MAX_READS) break
        reads += 1
        // What was taken stays whole when a reading fails.
        await Promise.all(waiting.map((stream) => this.#fill(stream))).catch((error: unknown) => {
          this.#giveBack(taken)
          throw error
        })
        continue
      }
      const [first] = this.#streams.filter(({ buffer }) => buffer.length > 0).sort((one, other) => compareHeads(one, other))
      const entry = first?.buffer.shift()
      if (!entry) break
      taken.push(entry)
    }
    return taken
  }

  async #fill(stream: Stream): Promise<void> {
    const { type, showsInternal, botId, groupId, from = '' } = this.#scope
    const { kind, before } = stream
    const page = await this.#read({ limit: PAGE, ...(botId && { botId }), ...(groupId && { groupId }), ...(kind && { kind }), ...(before && { before }) })
    const last = page.at(-1)
    stream.isOver = page.length < PAGE || !last || last.at < from || last.id === before
    stream.before = last?.id
    stream.buffer.push(...page.filter((entry) => entry.at >= from && isShown(entry, type, showsInternal)))
  }

  #giveBack(taken: readonly AuditEntry[]): void {
    for (const stream of this.#streams) {
      const own = taken.filter(({ kind }) => stream.kind === undefined || kind === stream.kind)
      stream.buffer = [...own, ...stream.buffer].sort(compareEntries)
    }
  }
}

const compareHeads = ({ buffer: [one] }: Stream, { buffer: [other] }: Stream): number => (one && other ? compareEntries(one, other) : 0)
