import type { ExtensionApi } from '#platform/agent/extension.ts'

import type { Brain } from '../brain.ts'
import type { RunContext } from '../engine/runContext.ts'

type Register = (api: ExtensionApi, brain: Brain, run: RunContext) => void

export interface BrainExtension {
  readonly register: Register
  readonly isLast: boolean
}

/**
 * What takes part in every run: it is registered anew for each, with handlers for the events of its agent. A folder's
 * `index.ts` exports it under the name `extensions`. Handlers are asked in the order of the folders' names, and those
 * that must judge what all others made of an event come last.
 */
export const defineExtension = (register: Register, { isLast = false } = {}): BrainExtension => ({ register, isLast })
