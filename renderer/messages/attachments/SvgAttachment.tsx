/*
 * Reads an SVG file once its place is near the window and draws it through an image element. The
 * near state and the peer start the read, the answer becomes a data address, and a failure takes
 * the drawing away. The saved file below stays in every case.
 */
import { useEffect, useRef, useState } from 'react'

import type { Attachment } from '#contract/attachments/attachment.ts'

import { useRpc } from '../../base/rpc.ts'
import { useT } from '../../kit/texts.ts'
import { readFile } from '../../preview/readFile.ts'
import styles from './MessageAttachments.module.css'
import { SavedFile } from './SavedFile.tsx'
import { useIsNear } from './useIsNear.ts'

/** More than this takes too long to draw. */
const MAX_PIXELS = 40_000_000

/** A drawing, shown as a picture: in one, nothing runs and nothing is fetched. */
export function SvgAttachment({ attachment, messageId }: { attachment: Attachment; messageId: string }) {
  const t = useT()
  const { peer } = useRpc()
  const place = useRef<HTMLDivElement>(null)
  const isNear = useIsNear(place)
  const [source, setSource] = useState<string>()
  // Set when the read fails, the image cannot be drawn, or it has too many pixels: 8000 by 5000 is
  // exactly the limit and still shown.
  const [hasFailed, setFailed] = useState(false)
  const { id: attachmentId, name } = attachment
  useEffect(() => {
    if (!peer || !isNear) return undefined
    const reading = new AbortController()
    const { signal } = reading
    readFile(peer, { attachmentId, messageId, requestId: crypto.randomUUID() }, signal).then(
      ({ data }) => signal.aborted || setSource(`data:image/svg+xml;base64,${data}`),
      () => signal.aborted || setFailed(true),
    )
    return () => {
      // Runs when the place is no longer near, too, so the drawing is dropped then and read again
      // on return; a new id never shows the old drawing.
      reading.abort()
      setSource(undefined)
    }
  }, [peer, isNear, attachmentId, messageId])
  return (
    <>
      {!hasFailed && (
        <div ref={place} className={styles['drawing']}>
          {source ? (
            <img
              src={source}
              alt={name}
              draggable={false}
              onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) => setFailed(naturalWidth * naturalHeight > MAX_PIXELS)}
              onError={() => setFailed(true)}
            />
          ) : (
            <p role="status">{t('common.loading')}</p>
          )}
        </div>
      )}
      <SavedFile attachment={attachment} messageId={messageId} readOnly={false} />
    </>
  )
}
