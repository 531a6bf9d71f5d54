import type { TodoPause } from '#contract/execution/todo.ts'
import type { ToolResult } from '#platform/agent/extension.ts'

import type { RunContext } from '../engine/runContext.ts'
import { plan as words } from '../words/plan.ts'

/** Why a Bot ends its turn; perhaps since it handed a plan over. */
export type Pause = TodoPause & { readonly groupPlanId?: string }

/** Told in the details of a tool's result: the run ends with this turn, and its reply says why. */
export class PauseDetails {
  readonly pause: Pause

  constructor(pause: Pause) {
    this.pause = pause
  }
}

export function pauseResult({ outlet, request }: RunContext, pause: Pause, text: string): ToolResult {
  const canAsk = outlet.messageId !== undefined && request.kind === 'chat'
  if (pause.question && !canAsk) return { content: [{ type: 'text', text: words.nobodyToAsk }], isError: true }
  return { content: [{ type: 'text', text }], details: new PauseDetails(pause) }
}
