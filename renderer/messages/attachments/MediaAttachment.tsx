/*
 * Offers a play button for a sound or film and fetches the file when it is pressed. The bytes
 * become a blob with an object address, and setting that address swaps the button for a player. A
 * failed read and a player that cannot use the file share one error, which takes the player's
 * place. The saved file stays above in each case.
 */
import { useEffect, useState } from 'react'

import type { Attachment } from '#contract/attachments/attachment.ts'
import { mediaMime } from '#contract/attachments/fileTypes.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { fromBase64 } from '../../common/base64.ts'
import { useAction } from '../../common/useAction.ts'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { readFile } from '../../preview/readFile.ts'
import styles from './MessageAttachments.module.css'
import { SavedFile } from './SavedFile.tsx'

/** A sound or film, which is read once somebody wants to hear or see it. */
export function MediaAttachment({ attachment, messageId }: { attachment: Attachment; messageId: string }) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, setError, run } = useAction()
  const [source, setSource] = useState<{ address: string; isVideo: boolean }>()
  const { id: attachmentId, name } = attachment
  // The cleanup holds the source of its own render, so an address is released when another
  // replaces it or the component goes, not while the player still uses it.
  useEffect(() => () => URL.revokeObjectURL(source?.address ?? ''), [source])
  const play = async (): Promise<void> => {
    const request = { attachmentId, messageId, requestId: crypto.randomUUID() }
    const file = await run((signal) => readFile(requirePeer(peer), request, signal), () => 'attachments.mediaFailed')
    // The blob's type comes from the file name, but the choice between a film and a sound comes
    // from the kind in the answer.
    if (file) setSource({ address: URL.createObjectURL(new Blob([fromBase64(file.data ?? '')], { type: mediaMime(name) ?? '' })), isVideo: file.kind === 'video' })
  }
  const shared = { src: source?.address, 'aria-label': name, controls: true, preload: 'metadata', onError: () => setError('attachments.mediaFailed') } as const
  return (
    <div className={styles['media']}>
      <SavedFile attachment={attachment} messageId={messageId} readOnly={false} />
      {!source && (
        <button type="button" aria-label={t('attachments.playMedia', { name })} disabled={!peer || busy} className={styles['play']} onClick={() => void play()}>
          <Icon name="play" size={14} />
          {busy ? t('common.loading') : t('attachments.play')}
        </button>
      )}
      {source && !error && (source.isVideo ? <video {...shared} playsInline /> : <audio {...shared} />)}
      {error && <p role="status" className={styles['warning']}>{t(error)}</p>}
    </div>
  )
}
