/*
 * Asks before the changes of a file, or just one hunk of it, are discarded, then sends the request
 * over RPC. Success and failure both become a result with a text key, which closes the dialog and
 * lets the parent show it; cancelling closes without a result.
 */
import type { DiffHunk } from '#contract/changes/diff.ts'
import type { ChangesTarget } from '#contract/changes/target.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { Overlay } from '../../kit/dialog/Overlay.tsx'
import { useT } from '../../kit/texts.ts'
import { changesErrorKey } from '../source/errors.ts'
import type { FileRow } from '../source/fileRow.ts'
import styles from './Uncommitted.module.css'

const WRITE_MS = 200_000

export interface DiscardDialogProps {
  target: ChangesTarget
  file: FileRow
  /** Just this change of the file. */
  hunk?: DiffHunk | undefined
  /** With what came of it, unless the person changed their mind. */
  close: (result?: { key: TextKey; isError: boolean }) => void
}

/** Asks before changes are lost. */
export function DiscardDialog({ target, file, hunk, close }: DiscardDialogProps) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, run } = useAction()
  // Discarding such a file as a whole deletes it, so button and text say that; for a single hunk
  // the usual words stay.
  const isNew = file.status === 'added' || file.status === 'untracked'
  const discard = async (): Promise<void> => {
    const result = await run(async (signal) => {
      // Caught in here so that run sees a normal result: a failure then reaches the parent through
      // close just as a success does, since this dialog shows no error itself.
      try {
        const { conversationKey, topicId, rootId } = target
        // Undefined without a hunk; spreading that adds nothing, and the request then names the
        // whole file. The digest goes along with the index to tell which content was meant.
        const part = hunk && { hunk: { index: hunk.index, digest: hunk.digest } }
        await requirePeer(peer).call('changes.discard', { conversationKey, topicId, rootId, path: file.key, ...part }, { signal, timeoutMs: WRITE_MS })
        return { key: hunk ? 'changes.discard.doneHunk' : 'changes.discard.done', isError: false } as const
      } catch (error) {
        return { key: changesErrorKey(error), isError: true }
      }
    })
    if (result) close(result)
  }
  return (
    <Overlay
      title={t(hunk ? 'changes.discard.hunkTitle' : 'changes.discard.fileTitle')}
      icon="undo"
      tone="red"
      busy={busy}
      close={() => close()}
      footer={(
        <>
          <Button variant="secondary" data-dialog-initial-focus disabled={busy} onClick={() => close()}>{t('common.cancel')}</Button>
          <Button danger loading={busy} onClick={() => void discard()}>{t(isNew && !hunk ? 'changes.discard.delete' : 'changes.discard.confirm')}</Button>
        </>
      )}
    >
      <p className={styles['path']}>{file.display}</p>
      <p>{t(hunk ? 'changes.discard.hunkBody' : isNew ? 'changes.discard.newBody' : file.status === 'deleted' ? 'changes.discard.deletedBody' : 'changes.discard.fileBody')}</p>
    </Overlay>
  )
}
