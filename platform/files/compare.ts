import { Thread } from '../base/thread.ts'
import type { comparing } from './compare.thread.ts'

export type { LineCounts } from './compare.thread.ts'

/** Compares versions of files without holding anybody up. Whoever opens it ends it. */
export const openComparing = (): Thread<typeof comparing> => new Thread(new URL('compare.thread.ts', import.meta.url))
