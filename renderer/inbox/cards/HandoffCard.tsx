/*
 * Asks the person to continue or decline a step a Bot can't take alone, and shows the result once
 * the notice is no longer pending. The card doesn't change its state after an answer; the new
 * status has to come in through `notice`.
 */
import type { ComputerHandoffNotice } from '#contract/notices/notice.ts'
import { RpcError } from '#contract/rpc/errors.ts'

import { requirePeer, useRpc } from '../../base/rpc.ts'
import { useAction } from '../../common/useAction.ts'
import { Button } from '../../kit/Button.tsx'
import { useT } from '../../kit/texts.ts'
import styles from './card.module.css'
import { Problem } from './Problem.tsx'

/** A step on the screen that a Bot can't take without the person. */
export function HandoffCard({ notice: { id, app, message, status } }: { notice: ComputerHandoffNotice }) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  // Stands after the hooks, since React needs the same hooks in each render and the status can
  // change while the card is mounted.
  if (status !== 'pending') return <p role="status" className={styles['lines']}>{t(`computerHandoff.result.${status}`)}</p>
  // A handoff that was closed in the meantime gets its own text, told by the error's message;
  // every other failure gets the general one.
  const answer = (action: 'continue' | 'decline'): void =>
    void run(
      (signal) => requirePeer(peer).call('computer.handoff.resolve', { id, action }, { signal }),
      (failure) => (failure instanceof RpcError && failure.message === 'computer_handoff_closed' ? 'computerHandoff.closed' : 'computerHandoff.failed'),
    )
  return (
    <>
      <p>{t(`computerHandoff.message.${message}`, { app: app.name })}</p>
      <div className={styles['actions']}>
        <Button loading={busy} disabled={!peer} onClick={() => answer('continue')}>{t('computerHandoff.continue')}</Button>
        <Button variant="ghost" disabled={busy || !peer} onClick={() => answer('decline')}>{t('computerHandoff.decline')}</Button>
      </div>
      <Problem error={error} />
    </>
  )
}
