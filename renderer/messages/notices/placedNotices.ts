import type { ChatNotice } from '#contract/notices/notice.ts'

/** A conversation's notices and where they stand among its messages. */
export interface PlacedNotices {
  all: readonly ChatNotice[]
  /** By the message that they stand before. */
  before: ReadonlyMap<string, readonly ChatNotice[]>
  /** Those after the last message. */
  tail: readonly ChatNotice[]
  /** Runs that wait for the person to do something on the desktop. */
  waitingRuns: ReadonlySet<string>
}

export const NO_NOTICES: PlacedNotices = { all: [], before: new Map(), tail: [], waitingRuns: new Set() }
