import { Thread } from '../base/thread.ts'
import type { observing } from './observe.thread.ts'

export type { ObservedChange } from './observe.thread.ts'

/** Finds out what commands change in folders, however many files these have, without holding anybody up. Whoever opens it ends it. */
export const openObserving = (): Thread<typeof observing> => new Thread(new URL('observe.thread.ts', import.meta.url))
