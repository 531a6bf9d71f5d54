/*
 * Ties a list of open files to the side pane, for one conversation and one peer. `open` adds a
 * file and shows the tab, `count` follows the list, and the pane closes once the list is empty.
 */
import { useCallback, useEffect, useState } from 'react'

import { useRpc } from '../base/rpc.ts'
import { useStore } from '../base/stores/store.ts'
import type { SidePaneSlot } from '../sidePane/SidePane.tsx'
import type { SidePaneHandle } from '../sidePane/useSidePane.ts'
import { FilePreviewWorkspace } from './FilePreviewWorkspace.tsx'
import type { PreviewTarget } from './link.ts'
import { OpenFiles } from './openFiles.ts'

export interface FilePreview {
  open: (target: PreviewTarget) => void
  /** What the pane shows of it. */
  slot: SidePaneSlot
  /** How many files are open. */
  count: number
}

/** The files beside one conversation. Another conversation, or another brain, begins without any. */
export function useFilePreview(conversationId: string | undefined, pane: SidePaneHandle): FilePreview {
  const { peer } = useRpc()
  const [kept, keep] = useState({ conversationId, peer, files: new OpenFiles() })
  // Set while rendering, so that React renders again before it goes on to the children, and the
  // former conversation's files don't appear in the new one.
  if (kept.conversationId !== conversationId || kept.peer !== peer) keep({ conversationId, peer, files: new OpenFiles() })
  const { files } = kept
  const count = useStore(files, (state) => state.files.length)
  const { show, close } = pane
  const open = useCallback((target: PreviewTarget): void => {
    if (conversationId === undefined || !peer) return
    files.open(target)
    show('preview')
  }, [conversationId, peer, files, show])

  // Also true when the tab is opened before any file is; another tab of the pane is left alone.
  const isEmpty = pane.open && pane.tab === 'preview' && count === 0
  useEffect(() => {
    if (isEmpty) close()
  }, [isEmpty, close])
  return { open, count, slot: { id: 'preview', content: count > 0 && <FilePreviewWorkspace files={files} /> } }
}
