import type { TextKey } from '#contract/text/dictionary.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import type { FileRow } from '../source/fileRow.ts'

const OPEN_MS = 30_000

/** Where changed files lie. */
export interface FilesPlace {
  readonly botId: string
  /** Without one, the files' keys are whole paths. */
  readonly folder?: string
}

export interface FileOpening {
  /** Opens the file with the system's program for it; not there where that can't be done. */
  readonly open?: (() => void) | undefined
  readonly busy: boolean
  readonly error: TextKey | undefined
}

export function useOpenFile({ key, status }: FileRow, place: FilesPlace | undefined): FileOpening {
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  if (!place || status === 'deleted') return { busy: false, error: undefined }
  const { botId, folder } = place
  const path = folder === undefined ? key : `${folder}/${key}`
  const open = (): void => void run((signal) => requirePeer(peer).call('files.open', { botId, path }, { signal, timeoutMs: OPEN_MS }), () => 'changes.error.open')
  return { open, busy, error }
}
