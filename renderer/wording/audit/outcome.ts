import type { TextKey } from '#contract/text/dictionary.ts'

/** How something ended, and what to make of it. */
export type Outcome = readonly [key: TextKey, tone: 'ok' | 'warn' | 'danger' | 'muted']
