/*
 * Shows a loaded image as a button that opens it whole in an overlay, and tells its owner when the
 * picture can be let go. An observer reports that the button left the view; host holds the
 * overlay's place and also says whether it is open.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { createPortal } from 'react-dom'

import { Overlay } from '../kit/dialog/Overlay.tsx'
import { layerHost } from '../kit/floating/layerHost.ts'
import { useT } from '../kit/texts.ts'
import styles from './ExternalImage.module.css'

export interface LoadedImageProps {
  picture: string
  name: string
  alt: string
  /** Out of sight the image needn't be kept. */
  onLeave: () => void
  onBroken: () => void
}

export function LoadedImage({ picture, name, alt, onLeave, onBroken }: LoadedImageProps) {
  const t = useT()
  /** Where the whole image shows: a paragraph can't hold a dialog. */
  const [host, setHost] = useState<Element>()
  const button = useRef<HTMLButtonElement>(null)
  // While the overlay is open the picture is kept, because an owner that drops it would take the
  // overlay away too.
  const leave = useEffectEvent(() => {
    if (!host) onLeave()
  })
  useEffect(() => {
    // The picture counts as out of sight only 200 px beyond the edge, so a short scroll past it
    // doesn't drop it.
    const margins = { rootMargin: '200px', scrollMargin: '200px' }
    const observer = new IntersectionObserver((entries) => {
      // Several changes may come in one call; the last entry is the latest.
      if (entries.at(-1)?.isIntersecting === false) leave()
    }, margins)
    if (button.current) observer.observe(button.current)
    return () => observer.disconnect()
  }, [])
  return (
    <>
      <button ref={button} type="button" aria-label={t('attachments.view', { name })} className={styles['picture']} onClick={({ currentTarget }) => setHost(layerHost(currentTarget))}>
        <img src={picture} alt={alt} onError={onBroken} />
      </button>
      {host &&
        createPortal(
          <Overlay title={name} close={() => setHost(undefined)}>
            <img src={picture} alt={alt} className={styles['full']} />
          </Overlay>,
          host,
        )}
    </>
  )
}
