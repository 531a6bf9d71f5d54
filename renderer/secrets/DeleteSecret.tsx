/*
 * Asks before deleting a secret and sends the deletion itself. The secret's name and revision come
 * from the caller, and useAction supplies the busy state and the error. Both buttons are out of
 * use while the call runs, and deleting also needs a connection.
 */
import type { UserSecretMeta } from '#contract/secrets/secret.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { useT } from '../kit/texts.ts'
import { secretError } from './secretError.ts'

export function DeleteSecret({ secret: { name, revision }, close }: { secret: UserSecretMeta; close: () => void }) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const confirm = async (): Promise<void> => {
    // The revision goes along so that the request names the state of the secret this dialog was
    // given, not merely its name. Finding the peer inside the callback lets a missing connection
    // end up in secretError like any failed call, and the dialog then stays open.
    if (await run(() => requirePeer(peer).call('secrets.delete', { name, expectedRevision: revision }), secretError)) close()
  }
  return (
    <Overlay
      title={t('connectors.secrets.delete', { name })}
      icon="trash"
      tone="red"
      busy={busy}
      close={close}
      footer={
        <>
          <Button variant="secondary" disabled={busy} onClick={close}>{t('common.cancel')}</Button>
          <Button danger loading={busy} disabled={!peer} onClick={() => void confirm()}>{t('connectors.secrets.deleteButton')}</Button>
        </>
      }
    >
      <p>{t('connectors.secrets.deleteConfirm')}</p>
      {error && <SettingsLine tone="danger" role="alert">{t(error)}</SettingsLine>}
    </Overlay>
  )
}
