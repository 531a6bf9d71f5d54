import type { InboxCounts, InboxItem } from '#contract/inbox/item.ts'

import type { Store } from '../store.ts'

/** What waits for the person, as a source of the inbox selects it. */
export interface InboxRow {
  id: string
  at: string
  /** Empty for what came from no message. */
  messageId: string
}

/** Something of which the inbox tells. */
export interface InboxSource {
  /** Gives the columns `kind`, `id`, `at` and `messageId`. */
  select: string
  counts: { readonly [Kind in keyof InboxCounts]?: string }
  /** What the item shows, and its `origin` where no message tells it. It fails when that is gone. */
  item: (store: Store, row: InboxRow) => object
}

export type ItemOf<Kind extends InboxItem['kind']> = Omit<Extract<InboxItem, { kind: Kind }>, 'kind' | 'cursor'>
