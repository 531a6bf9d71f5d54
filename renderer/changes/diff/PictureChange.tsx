import { useEffect, useState } from 'react'

import type { ChangesImageSide } from '#contract/changes/diff.ts'

import { useRpc } from '../../base/rpc.ts'
import { useT } from '../../kit/texts.ts'
import type { FileVersions } from '../source/version.ts'
import styles from './DiffView.module.css'

const READ_MS = 30_000

/** A picture as it was, beside what it is now. */
export function PictureChange({ versions }: { versions: FileVersions }) {
  return (
    <div className={styles['pictures']}>
      <Side key={`before ${versions.path}`} versions={versions} side="before" />
      <Side key={`after ${versions.path}`} versions={versions} side="after" />
    </div>
  )
}

function Side({ versions, side }: { versions: FileVersions; side: 'before' | 'after' }) {
  const t = useT()
  const { peer } = useRpc()
  const [picture, setPicture] = useState<ChangesImageSide | 'failed'>()
  useEffect(() => {
    const request = new AbortController()
    const { signal } = request
    void peer?.call('changes.image', { ...versions, side }, { signal, timeoutMs: READ_MS }).then(
      (found) => !signal.aborted && setPicture(found),
      () => !signal.aborted && setPicture('failed'),
    )
    return () => request.abort()
  }, [peer, versions, side])
  const name = t(`changes.image.${side}`)
  return (
    <figure>
      <figcaption>{name}</figcaption>
      {picture === undefined && <p role="status">{t('common.loading')}</p>}
      {picture === 'failed' && <p>{t('changes.diff.error')}</p>}
      {typeof picture === 'object' && (picture.state === 'ok' ? (
        <img alt={name} src={`data:${picture.thumbnail.mimeType};base64,${picture.thumbnail.data}`} />
      ) : (
        <p>{t(`changes.image.${picture.state}`)}</p>
      ))}
    </figure>
  )
}
