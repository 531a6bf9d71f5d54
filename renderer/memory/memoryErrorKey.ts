/*
 * Turns a caught error into the key of a text for the person, by looking up the error's message,
 * which serves as a code. Changes and answers to proposals have a function each; the second
 * prefers its own wording and then shares the table of the first.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { actionError } from '../common/actionError.ts'

const keys: Readonly<Partial<Record<string, TextKey>>> = {
  memory_conflict: 'memorySettings.conflict',
  memory_export_limit: 'memorySettings.exportLimit',
  memory_secret: 'memorySettings.secret',
  memory_project_file_changed: 'memorySettings.projectFileChanged',
  memory_project_target_invalid: 'memorySettings.projectTargetInvalid',
  memory_move_copy_required: 'memorySettings.moveCopyRequired',
  memory_move_restore_required: 'memorySettings.moveRestoreRequired',
}

/** What to tell the person when a memory could not be changed. */
export const memoryErrorKey = (error: unknown): TextKey =>
  (error instanceof Error ? keys[error.message] : undefined) ?? 'memorySettings.failed'

/**
 * Looked up before the general table: memory_conflict gives 'workspace.memoryProposalConflict' for
 * an answer, but 'memorySettings.conflict' for a change.
 */
const answerKeys: Readonly<Partial<Record<string, TextKey>>> = { memory_conflict: 'workspace.memoryProposalConflict', memory_similar: 'workspace.memorySimilar' }

/** The same for the answer to a proposal. */
export function memoryAnswerError(error: unknown): TextKey {
  // A timeout is told apart by its code before the message counts, since the answer may have taken
  // effect without a reply.
  if (!(error instanceof RpcError)) return actionError(error)
  if (error.code === RpcErrorCodes.timeout) return 'workspace.memoryUncertain'
  return answerKeys[error.message] ?? keys[error.message] ?? actionError(error)
}
