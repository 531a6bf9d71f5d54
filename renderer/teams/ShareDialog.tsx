/*
 * Asks for the target to be exported to a file and closes itself once it is saved. The call goes
 * through run, whose busy and error reach the button and the dialog. A cancelled save is neither
 * success nor error, so it has a state of its own.
 */
import { useState } from 'react'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { useT } from '../kit/texts.ts'

export interface ShareDialogProps {
  target: { botIds: string[] } | { groupId: string }
  close: () => void
}

/** Saves Bots as a file that others can make the same ones from. */
export function ShareDialog({ target, close }: ShareDialogProps) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const [isCancelled, setIsCancelled] = useState(false)
  const save = async (): Promise<void> => {
    // Takes away the note of an earlier try, so it doesn't stand there during the next one.
    setIsCancelled(false)
    const done = await run((signal) => requirePeer(peer).call('teams.export', target, { signal }))
    // An answer without saved leaves the dialog open with the note, ready for another try. No
    // answer at all sets no note, since error then tells the reason.
    if (done?.saved) close()
    else if (done) setIsCancelled(true)
  }
  return (
    <Overlay
      narrow
      title={t('workspace.share')}
      icon="download"
      tone="blue"
      close={close}
      problem={error && t(error)}
      action={<Button loading={busy} disabled={!peer} onClick={() => void save()}>{t('common.save')}</Button>}
    >
      <p>{t('groupId' in target ? 'teams.exportNote' : 'teams.exportBotNote')}</p>
      {isCancelled && <p role="status">{t('teams.saveCancelled')}</p>}
    </Overlay>
  )
}
