import type { Provider } from '#contract/providers/provider.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useAction } from '../common/useAction.ts'
import { Button } from '../kit/Button.tsx'
import { Overlay } from '../kit/dialog/Overlay.tsx'
import { SettingsLine } from '../kit/settings/SettingsLine.tsx'
import { useT } from '../kit/texts.ts'

/** Asks before a key is forgotten: the application can't bring it back. */
export function RemoveProvider({ provider: { id: providerId, name, auth }, close }: { provider: Provider; close: () => void }) {
  const t = useT()
  const { peer } = useRpc()
  const { busy, error, run } = useAction()
  const confirm = async (): Promise<void> => {
    const kind = auth === 'apiKey' || auth === 'cloud' ? { auth } : {}
    if (await run(() => requirePeer(peer).call('providers.remove', { providerId, ...kind }))) close()
  }
  return (
    <Overlay
      title={t('models.removeTitle', { name })}
      icon="trash"
      tone="red"
      busy={busy}
      close={close}
      footer={
        <>
          <Button variant="secondary" disabled={busy} onClick={close}>{t('common.cancel')}</Button>
          <Button danger loading={busy} disabled={!peer} onClick={() => void confirm()}>{t('models.remove')}</Button>
        </>
      }
    >
      <p>{t('models.removeNote')}</p>
      {error && <SettingsLine tone="danger" role="alert">{t(error)}</SettingsLine>}
    </Overlay>
  )
}
