import type { Tool } from '../tools/tool.ts'
import { calls as words } from '../words/calls.ts'
import type { Leave } from '../tools/wants.ts'
import type { RunContext } from './runContext.ts'

/** A tool call that the model wants. */
export interface WantedCall {
  readonly id: string
  readonly name: string
  readonly tool: Tool
  readonly input: unknown
  /** Aborts when nobody waits for the decision any longer. */
  readonly signal: AbortSignal
}

export type Decision = { readonly allow: true; readonly leave: Leave } | { readonly allow: false; /** The model reads it. */ readonly reason?: string }

/** Leave for exactly one form of a call. */
export interface Permit {
  readonly form: string
  readonly leave: Leave
}

export const formOf = (name: string, input: unknown): string => JSON.stringify([name, input])

/** Decides about each call that needs a permission, and asks the person where it must. */
export type Authorize = (call: WantedCall, run: RunContext) => Promise<Decision>

export const refuseAll: Authorize = () =>
  Promise.resolve({ allow: false, reason: words.nobodyDecides })
