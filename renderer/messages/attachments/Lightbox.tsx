/*
 * Draws one picture at full size in a dialog that a portal puts into the document body. The stage
 * asks the previews for the original when it mounts, and again when the attachment or the previews
 * object changes. One state value carries the outcome: undefined means loading, a source is drawn,
 * and an object without a source shows the failure text. An image that cannot be drawn ends in
 * that last case too.
 */
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'

import type { Attachment } from '#contract/attachments/attachment.ts'

import { CloseButton } from '../../kit/CloseButton.tsx'
import { takeCancel } from '../../kit/dialog/takeCancel.ts'
import { useSettingsDialog } from '../../kit/dialog/useSettingsDialog.ts'
import { useT } from '../../kit/texts.ts'
import { dataAddress, type ImagePreviews } from './imagePreviews.ts'
import styles from './Lightbox.module.css'

export interface LightboxProps {
  attachment: Attachment
  previews: ImagePreviews
  close: () => void
}

/** A picture as large as the window lets it be. */
export function Lightbox(props: LightboxProps) {
  return createPortal(<Stage {...props} />, document.body)
}

function Stage({ attachment, previews, close }: LightboxProps) {
  const t = useT()
  const { dialog, closing, close: fade, trapFocus } = useSettingsDialog(close)
  const [whole, setWhole] = useState<{ source?: string }>()
  useEffect(() => {
    const reading = new AbortController()
    const show = (read: { source?: string }): void => {
      // An answer that arrives after the cleanup is dropped, so a picture asked for earlier cannot
      // replace the current one.
      if (!reading.signal.aborted) setWhole(read)
    }
    // An aborted read rejects into the second handler, where show ignores it.
    previews.original(attachment, reading.signal).then((image) => show({ source: dataAddress(image) }), () => show({}))
    return () => reading.abort()
  }, [attachment, previews])
  return (
    <dialog
      ref={dialog}
      tabIndex={-1}
      aria-label={attachment.name}
      data-closing={closing || undefined}
      className={styles['stage']}
      onKeyDown={trapFocus}
      onClick={({ target, currentTarget }) => target === currentTarget && fade()}
      onCancel={(event) => takeCancel(event) && fade()}
    >
      <CloseButton label={t('attachments.close')} onClick={fade} />
      {!whole && <p role="status">{t('common.loading')}</p>}
      {whole?.source && <img src={whole.source} alt={attachment.name} onError={() => setWhole({})} />}
      {whole && !whole.source && <p role="alert">{t('attachments.imageFailed')}</p>}
    </dialog>
  )
}
