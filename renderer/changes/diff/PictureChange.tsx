/*
 * Compares a picture's two versions side by side. The file's status decides which side can exist;
 * each existing side is read by its own request, so one can fail or be slow without holding up the
 * other. Sides are keyed by path, so another file starts without the last one's picture.
 */
import { useEffect, useState } from 'react'

import type { ChangesImageSide } from '#contract/changes/diff.ts'

import { useRpc } from '../../base/rpc.ts'
import { formatBytes } from '../../common/formatBytes.ts'
import { useT } from '../../kit/texts.ts'
import type { FileRow } from '../source/fileRow.ts'
import type { FileVersions } from '../source/version.ts'
import styles from './DiffView.module.css'

const READ_MS = 30_000

/** A picture as it was, beside what it is now. */
export function PictureChange({ versions, status }: { versions: FileVersions; status: FileRow['status'] }) {
  // Neither kind of file has an earlier version, so that side is said to be absent without a
  // request.
  const isNew = status === 'added' || status === 'untracked'
  return (
    <div className={styles['pictures']}>
      {isNew ? <Absent side="before" /> : <Side key={`before ${versions.path}`} versions={versions} side="before" />}
      {status === 'deleted' ? <Absent side="after" /> : <Side key={`after ${versions.path}`} versions={versions} side="after" />}
    </div>
  )
}

function Absent({ side }: { side: 'before' | 'after' }) {
  const t = useT()
  return <figure><figcaption>{t(`changes.image.${side}`)}</figcaption><p>{t(side === 'before' ? 'changes.image.missing' : 'changes.image.deleted')}</p></figure>
}

function Side({ versions, side }: { versions: FileVersions; side: 'before' | 'after' }) {
  const t = useT()
  const { peer } = useRpc()
  // Undefined means that no answer has come yet; a failed call is kept apart from the states that
  // an answer itself can report.
  const [picture, setPicture] = useState<ChangesImageSide | 'failed'>()
  useEffect(() => {
    const request = new AbortController()
    const { signal } = request
    // Without a peer nothing is called and the loading text stays. Once aborted, a request may
    // still settle, and the checks keep its result from replacing that of a newer one.
    void peer?.call('changes.image', { ...versions, side }, { signal, timeoutMs: READ_MS }).then(
      (found) => !signal.aborted && setPicture(found),
      () => !signal.aborted && setPicture('failed'),
    )
    return () => request.abort()
  }, [peer, versions, side])
  // The answer can also say that there is no such version, whatever the status led to expect; it
  // then looks like a side that was not asked for.
  if (typeof picture === 'object' && picture.state === 'missing') return <Absent side={side} />
  const name = t(`changes.image.${side}`)
  return (
    <figure>
      <figcaption>{name}</figcaption>
      {picture === undefined && <p role="status">{t('common.loading')}</p>}
      {picture === 'failed' && <p>{t('changes.diff.error')}</p>}
      {typeof picture === 'object' && (picture.state === 'ok' ? (
        <>
          <img alt={name} draggable={false} src={`data:${picture.thumbnail.mimeType};base64,${picture.thumbnail.data}`} />
          <p>{picture.width && picture.height ? `${picture.width} × ${picture.height} · ` : ''}{formatBytes(picture.bytes)}</p>
        </>
      ) : (
        <p>{t(`changes.image.${picture.state}`)}{picture.state === 'too_large' && ` · ${formatBytes(picture.bytes)}`}</p>
      ))}
    </figure>
  )
}
