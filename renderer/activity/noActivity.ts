import type { LocalActivityState } from './localActivity.ts'
import type { Readable } from '../base/stores/store.ts'

const state: LocalActivityState = { approvals: [], tools: [] }

/** Stands in for what a Bot does until there is a brain to tell it. */
export const noActivity: Readable<LocalActivityState> = { getSnapshot: () => state, subscribe: () => () => {} }
