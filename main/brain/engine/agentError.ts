import type { AgentErrorCode } from '#contract/runs/errorCode.ts'
import { ModelFailure } from '#platform/models/failure.ts'

/** Ends a run with the code that its message then shows. */
export class AgentError extends Error {
  override readonly name = 'AgentError'
  readonly code: AgentErrorCode

  constructor(code: AgentErrorCode) {
    super(code)
    this.code = code
  }
}

export function agentErrorCode(error: unknown): AgentErrorCode {
  if (error instanceof AgentError) return error.code
  return error instanceof ModelFailure ? error.reason : 'internal'
}
