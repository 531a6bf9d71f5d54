import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

/** In the order of the test: some reasons hold others. */
const reasons: readonly (readonly [TextKey, ...string[]])[] = [
  ['folders.conflict', 'workspace_conflict'],
  ['folders.protected', 'protected_path'],
  ['folders.writableUnsupported', 'writable_unsupported', 'writable_folders_unsupported'],
  ['remote.runner.mixed', 'workspace_targets_mixed'],
  ['remote.runner.offlineFolder', 'runner_target_offline', 'runner_offline', 'runner_disconnected'],
  ['remote.runner.unreadable', 'runner_folder_unreadable', 'runner_folder_invalid'],
  ['remote.runner.pathUnavailable', 'runner_path_unavailable'],
  [
    'folders.unavailable',
    'Unknown working folder',
    'changed; associate',
    'workspace_boundary_changed',
    'path_unavailable',
    'invalid_folder',
  ],
]

/** What to tell the person when folders could not be chosen or read. */
export function folderError(error: unknown): TextKey {
  const reason = error instanceof Error ? error.message : ''
  const code = error instanceof RpcError ? error.code : undefined
  // A second folder dialog is refused as busy too, which says nothing about the folders.
  if (code === RpcErrorCodes.busy && !reason.includes('picker')) return 'folders.busy'
  const known = reasons.find(([, ...words]) => words.some((word) => reason.includes(word)))
  if (known) return known[0]
  return code === RpcErrorCodes.timeout || code === RpcErrorCodes.closed ? 'folders.uncertain' : 'folders.failed'
}
