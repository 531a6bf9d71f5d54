/*
 * Checks how `folderError` turns failures into text keys, and which wins when code and message
 * both say something.
 */
import { expect, test } from 'vitest'

import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { folderError } from './folderError.ts'

const { busy, timeout, closed, internal } = RpcErrorCodes

// `invalid_folder` outranks its timeout code, `picker` cancels the busy answer, and a bare string
// has no message to search, so it ends as `folders.failed`.
test.each([
  [new RpcError(busy, 'topic_busy'), 'folders.busy'],
  [new RpcError(busy, 'folder_picker_busy'), 'folders.failed'],
  [new RpcError(internal, 'runner_path_unavailable'), 'remote.runner.pathUnavailable'],
  [new RpcError(timeout, 'invalid_folder'), 'folders.unavailable'],
  [new RpcError(closed, 'Peer disposed'), 'folders.uncertain'],
  [new Error('protected_path'), 'folders.protected'],
  ['protected_path', 'folders.failed'],
])('%s: %s', (failure, key) => {
  expect(folderError(failure)).toBe(key)
})
