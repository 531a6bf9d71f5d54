/*
 * Lists what came with a message and picks a way to draw each attachment. Every item gets its
 * picture, drawing, player or plain file first, then a reveal button unless the list is read-only,
 * then a note if the attachment was truncated. The read-only flag also decides which of the richer
 * views may appear.
 */
import type { Attachment } from '#contract/attachments/attachment.ts'
import { mediaMime } from '#contract/attachments/fileTypes.ts'

import { RevealFileButton } from '../../common/RevealFileButton.tsx'
import { useT } from '../../kit/texts.ts'
import { ImageAttachment } from './ImageAttachment.tsx'
import { imageKey } from './imagePreviews.ts'
import { MediaAttachment } from './MediaAttachment.tsx'
import styles from './MessageAttachments.module.css'
import { SavedFile } from './SavedFile.tsx'
import { SvgAttachment } from './SvgAttachment.tsx'

export interface MessageAttachmentsProps {
  attachments?: readonly Attachment[] | undefined
  messageId: string
  readOnly?: boolean | undefined
}

/** The pictures and files that came with a message. */
export function MessageAttachments({ attachments = [], messageId, readOnly = false }: MessageAttachmentsProps) {
  const t = useT()
  // The default covers a missing list; an empty one leaves no labelled list element behind.
  if (attachments.length === 0) return null
  return (
    <ul aria-label={t('attachments.list')} className={styles['attachments']} data-alone={attachments.length === 1 || undefined}>
      {attachments.map((attachment) => (
        <li key={imageKey(attachment)} data-kind={attachment.kind} data-attachment-id={attachment.id}>
          <Shown attachment={attachment} messageId={messageId} readOnly={readOnly} />
          {!readOnly && (
            <div className={styles['reveal']}>
              <RevealFileButton compact source={{ attachmentId: attachment.id, messageId }} />
            </div>
          )}
          {attachment.truncated && <p className={styles['warning']}>{t('attachments.truncated', { percent: Math.round(attachment.sentPercent ?? 0) })}</p>}
        </li>
      ))}
    </ul>
  )
}

/**
 * The order of the tests decides: an attachment of kind image is drawn as one even when read-only,
 * whatever its MIME type. The drawing and the player are for lists that are not read-only, because
 * both put a working file button beside their content. In a read-only list those attachments fall
 * through to the last line, where the button is disabled.
 */
function Shown({ attachment, messageId, readOnly }: { attachment: Attachment; messageId: string; readOnly: boolean }) {
  if (attachment.kind === 'image') return <ImageAttachment attachment={attachment} messageId={messageId} />
  if (!readOnly && attachment.mimeType === 'image/svg+xml') return <SvgAttachment attachment={attachment} messageId={messageId} />
  if (!readOnly && mediaMime(attachment.name)) return <MediaAttachment attachment={attachment} messageId={messageId} />
  return <SavedFile attachment={attachment} messageId={messageId} readOnly={readOnly} />
}
