/*
 * Shows a picture attachment in a frame whose size is known before the picture is loaded. Loading
 * starts when the frame comes near the view or is opened whole, through previews that belong to
 * the connection and are read as an external store. A press opens the file preview where there is
 * one, else a lightbox; a failed picture becomes a button that tries again.
 */
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'

import type { Attachment } from '#contract/attachments/attachment.ts'

import { useRpc } from '../../base/rpc.ts'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { useFilePreviewLink } from '../../preview/link.ts'
import { imageKey, imagePreviews, type ImagePreview } from './imagePreviews.ts'
import { Lightbox } from './Lightbox.tsx'
import styles from './MessageAttachments.module.css'
import { useIsNear } from './useIsNear.ts'

/**
 * A constant, because `useSyncExternalStore` compares snapshots by identity and a new object each
 * time would make it render without end.
 */
const FAILED: ImagePreview = { state: 'failed' }

/** A picture in small; pressed, it is shown whole: beside the conversation, where there is one. */
export function ImageAttachment({ attachment, messageId }: { attachment: Attachment; messageId: string }) {
  const t = useT()
  const { peer } = useRpc()
  // Without a connection there are no previews: the picture counts as failed and its retry button
  // is disabled.
  const previews = peer && imagePreviews(peer)
  const show = useFilePreviewLink()
  const place = useRef<HTMLDivElement>(null)
  const isNear = useIsNear(place)
  const [isWhole, setWhole] = useState(false)
  const key = imageKey(attachment)
  const preview = useSyncExternalStore(previews?.subscribe ?? never, () => (previews ? previews.peek(key) : FAILED))
  useEffect(() => {
    // What `show` returns becomes the effect's cleanup, run when the picture is neither near nor
    // whole any more, or goes away.
    if (isNear || isWhole) return previews?.show(attachment, messageId)
    // The same key means the same picture.
    // eslint-disable-next-line react-hooks/exhaustive-deps
  }, [previews, key, messageId, isNear, isWhole])
  // A picture of unknown size gets a 4:3 frame.
  const { name, width = 4, height = 3 } = attachment
  return (
    <div ref={place} className={styles['picture']} style={{ aspectRatio: `${width} / ${height}`, width: `min(100%, ${shownWidth(width, height)}px)` }}>
      {preview?.state === 'ready' && (
        <button type="button" aria-label={t('attachments.view', { name })} onClick={() => (show ? show({ name, source: { attachmentId: attachment.id, messageId } }) : setWhole(true))}>
          <img src={preview.source} alt={name} draggable={false} onError={() => previews?.fail(attachment)} />
        </button>
      )}
      {preview?.state === 'failed' && (
        <button type="button" className={styles['failed']} disabled={!previews} onClick={() => previews?.retry(attachment)}>
          <Icon name="image" size={20} />
          <span role="status">{t('attachments.imageFailed')}</span>
          <span>{t('common.retry')}</span>
        </button>
      )}
      {isWhole && previews && <Lightbox attachment={attachment} previews={previews} close={() => setWhole(false)} />}
    </div>
  )
}

/**
 * At 4:3 a height of 280 would need 373 pixels, so the width is held at 320. A picture of 1000 by
 * 2000 gets 140, and a very narrow one at least 96.
 */
const MAX_WIDTH = 320
const MAX_HEIGHT = 280

/** It takes its place before it is read, so that nothing jumps. */
const shownWidth = (width: number, height: number): number => Math.round(Math.min(MAX_WIDTH, Math.max(96, (MAX_HEIGHT * width) / height)))

/**
 * Defined once outside the component, since a new subscribe function in each render would make
 * React subscribe again.
 */
const never = () => () => {}
