/*
 * Asks for confirmation before one provider is removed, sends the removal over RPC once the person
 * agrees, and then tells the caller through onRemoved.
 */
import type { Provider } from '#contract/providers/provider.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { ConfirmDelete } from '../common/ConfirmDelete.tsx'
import { useT } from '../kit/texts.ts'

/** Asks before a key is forgotten: the application can't bring it back. */
export function RemoveProvider({ provider: { id: providerId, name, auth }, close, onRemoved }: { provider: Provider; close: () => void; onRemoved: () => void }) {
  const t = useT()
  const { peer } = useRpc()
  // The auth value goes along for apiKey and cloud; otherwise the request carries just the
  // providerId.
  const kind = auth === 'apiKey' || auth === 'cloud' ? { auth } : {}
  return (
    <ConfirmDelete
      title={t('models.removeTitle', { name })}
      note={t('models.removeNote')}
      label={t('models.remove')}
      remove={async () => {
        // Awaited first, so that a failed call throws before onRemoved runs.
        await requirePeer(peer).call('providers.remove', { providerId, ...kind })
        onRemoved()
      }}
      close={close}
    />
  )
}
