import type { Attachment } from '#contract/attachments/attachment.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { FileCard } from '../../common/FileCard.tsx'
import { useAction } from '../../common/useAction.ts'
import { useT } from '../../kit/texts.ts'
import styles from './MessageAttachments.module.css'

/** A file that opens in the program that the system has for it. */
export function SavedFile({ attachment: { id, name, size }, readOnly }: { attachment: Attachment; readOnly: boolean }) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const open = () => run((signal) => requirePeer(peer).call('chat.openAttachment', { id }, { signal }), () => 'attachments.openFailed')
  return (
    <>
      <button type="button" title={t('attachments.open', { name })} disabled={readOnly || busy || !peer} className={styles['file']} onClick={() => void open()}>
        <FileCard name={name} size={size} />
      </button>
      {error && <p role="alert" className={styles['warning']}>{t(error)}</p>}
    </>
  )
}
