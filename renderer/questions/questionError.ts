/*
 * Turns a failed answer or dismissal of a question into the text to show, looking first at the
 * error's message, then at its code.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

const reasons: Readonly<Partial<Record<string, TextKey>>> = {
  question_changed: 'execution.questionChanged',
  question_already_answered: 'execution.questionAlreadyAnswered',
  question_unavailable: 'execution.questionUnavailable',
}
const codes: ReadonlyMap<number, TextKey> = new Map([
  [RpcErrorCodes.busy, 'execution.questionBusy'],
  [RpcErrorCodes.timeout, 'execution.questionTimeout'],
  [RpcErrorCodes.closed, 'execution.questionDisconnected'],
  [RpcErrorCodes.noModel, 'execution.questionNoModel'],
  [RpcErrorCodes.secretsUnavailable, 'execution.questionSecrets'],
])

/** Why an answer did not reach the Bot. */
export function userQuestionError(error: unknown): TextKey {
  if (!(error instanceof RpcError)) return 'execution.questionError'
  // The message is the more exact reason, so it goes first. A busy error with the message
  // 'run_active' has no entry there and falls through to its code.
  return reasons[error.message] ?? codes.get(error.code) ?? 'execution.questionError'
}
