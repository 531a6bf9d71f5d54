import type { Tool } from '../tools/tool.ts'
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

export type Decision = { readonly allow: true } | { readonly allow: false; /** The model reads it. */ readonly reason?: string }

/** Decides about each call that needs a permission, and asks the person where it must. */
export type Authorize = (call: WantedCall, run: RunContext) => Promise<Decision>

export const refuseAll: Authorize = () =>
  Promise.resolve({ allow: false, reason: 'Nobody can give this permission yet, so nothing ran. / 目前无法授予此权限，没有执行。' })
