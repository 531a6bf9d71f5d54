/*
 * Turns base64 data into a blob and plays it from an object address, in a `video` or `audio`
 * element by its type. That element reports ready once its metadata is there.
 */
import { useEffect, useRef } from 'react'

import { mediaMime } from '#contract/attachments/fileTypes.ts'

import { fromBase64 } from '../../common/base64.ts'
import type { ViewerProps } from './viewer.ts'
import styles from './Viewers.module.css'

/** Plays a sound or a film, silent at first. */
export function MediaViewer({ name, file: { data = '' }, pane }: ViewerProps) {
  const type = mediaMime(name)
  const player = useRef<HTMLMediaElement>(null)
  useEffect(() => {
    // Without a type no element is drawn, so no event would ever report the failure.
    if (!type || !player.current) return pane.fail()
    const address = URL.createObjectURL(new Blob([fromBase64(data)], { type }))
    player.current.src = address
    // The address keeps the blob in memory until it is revoked.
    return () => URL.revokeObjectURL(address)
  }, [type, data, pane])
  if (!type) return null
  const controls = { 'aria-label': name, controls: true, muted: true, preload: 'metadata', onLoadedMetadata: pane.ready, onError: pane.fail } as const
  const hold = (element: HTMLMediaElement | null): void => void (player.current = element)
  return <div className={styles['media']}>{type.startsWith('video/') ? <video ref={hold} {...controls} playsInline /> : <audio ref={hold} {...controls} />}</div>
}
