/*
 * Shows a proposed move to a folder on another computer and sends the person's yes or no over RPC.
 * Both buttons share one `useAction`, so a single busy state and a single error serve them. What
 * the card shows follows `notice.status`: buttons while it is `pending`, a chip with the outcome
 * afterwards.
 */
import { RpcError } from '#contract/rpc/errors.ts'
import type { ChatNotice } from '#contract/notices/notice.ts'
import type { TextKey } from '#contract/text/dictionary.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { folderError } from '../../folders/folderError.ts'
import { Button } from '../../kit/Button.tsx'
import { Chip } from '../../kit/Chip.tsx'
import { IconTile } from '../../kit/IconTile.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './notices.module.css'

type Move = Extract<ChatNotice, { kind: 'workplace_move_proposal' }>

/** A Bot wants to go on in a folder of another computer, which only the person decides. */
export function RunnerMoveCard({ notice, name }: { notice: Move; name: string }) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const { id: noticeId, status, runnerName: runner, path: folder, note } = notice
  // Success changes nothing in this component: the buttons stay until the notice is passed in
  // again with another status. `requirePeer` needs a connection, which is why both buttons are
  // disabled without a peer.
  const answer = (accept: boolean) => run((signal) => requirePeer(peer).call('remote.workplaceMove.resolve', { noticeId, accept }, { signal }), failure)
  return (
    <section aria-label={t('remote.runner.moveTitle', { name })} className={styles['card']}>
      <header>
        <IconTile icon="server" tone="blue" size="sm" />
        <strong>{t('remote.runner.moveTitle', { name })}</strong>
        {status !== 'pending' && <Chip tone={status === 'accepted' ? 'ok' : 'neutral'}>{t(status === 'accepted' ? 'remote.runner.moveAccepted' : 'remote.runner.moveDeclined')}</Chip>}
      </header>
      <p>{[t('remote.runner.moveTarget', { runner, folder }), note].filter(Boolean).join(' · ')}</p>
      {status === 'pending' && (
        <>
          <p>{t('remote.runner.moveIntro')}</p>
          <footer>
            <Button loading={busy} disabled={!peer} onClick={() => void answer(true)}>{t('remote.runner.moveAccept')}</Button>
            <Button variant="secondary" disabled={busy || !peer} onClick={() => void answer(false)}>{t('remote.runner.moveDecline')}</Button>
          </footer>
        </>
      )}
      {error && <p role="alert" className={styles['error']}>{t(error)}</p>}
    </section>
  )
}

/**
 * Only the message `workplace_move_closed` on an `RpcError` has its own text here. Any other
 * failure, an `RpcError` with another message included, is worded by `folderError`.
 */
const failure = (error: unknown): TextKey =>
  error instanceof RpcError && error.message === 'workplace_move_closed' ? 'remote.runner.moveClosed' : folderError(error)
