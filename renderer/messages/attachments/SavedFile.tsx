/*
 * Shows a file as a button with its card. A click opens the preview when the name has a preview
 * kind and a preview link exists; otherwise it asks the peer to open the attachment, and a failure
 * of that call is shown below.
 */
import type { Attachment } from '#contract/attachments/attachment.ts'
import { previewKind } from '#contract/preview/kind.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { FileCard } from '../../common/FileCard.tsx'
import { useAction } from '../../common/useAction.ts'
import { useT } from '../../kit/texts.ts'
import { useFilePreviewLink } from '../../preview/link.ts'
import styles from './MessageAttachments.module.css'

interface SavedFileProps {
  attachment: Attachment
  messageId: string
  readOnly: boolean
}

/** A file that opens beside the conversation, or in the program that the system has for it. */
export function SavedFile({ attachment: { id, name, size }, messageId, readOnly }: SavedFileProps) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const preview = useFilePreviewLink()
  // The button picks its handler with ??, so a missing kind or link has to be null or undefined:
  // false would be taken as the handler and open would not run.
  const show = previewKind(name) && preview && (() => preview({ name, source: { attachmentId: id, messageId } }))
  const open = () => run((signal) => requirePeer(peer).call('chat.openAttachment', { id }, { signal }), () => 'attachments.openFailed')
  return (
    <>
      <button type="button" title={t('attachments.open', { name })} disabled={readOnly || busy || !peer} className={styles['file']} onClick={show ?? (() => void open())}>
        <FileCard name={name} size={size} />
      </button>
      {error && <p role="alert" className={styles['warning']}>{t(error)}</p>}
    </>
  )
}
