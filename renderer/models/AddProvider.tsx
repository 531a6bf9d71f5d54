import { useState } from 'react'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { ConnectFlow } from '../setup/ConnectFlow.tsx'
import type { ModelOffer } from '../setup/modelOffer.ts'
import { ModelStep } from '../setup/ModelStep.tsx'
import { SetupPlace } from '../setup/SetupStep.tsx'

/** Connects one more service with the steps of the first, and leaves the Bots' models as they are. */
export function AddProvider({ onDone }: { onDone: () => void }) {
  const { peer } = useRpc()
  const [offer, setOffer] = useState<ModelOffer>()
  const save = async ({ prepare }: ModelOffer, id: string): Promise<void> => {
    await prepare(requirePeer(peer), id)
    onDone()
  }
  const connected = (made: ModelOffer): void => {
    const [first] = made.models
    // Only a service that lists no models needs a name from the person; that step also says what went wrong.
    if (first) save(made, first.id).catch(() => setOffer(made))
    else setOffer(made)
  }
  return (
    <SetupPlace value="settings">
      {offer ? (
        <ModelStep models={offer.models} onBack={() => setOffer(undefined)} onChoose={(id) => save(offer, id)} />
      ) : (
        <ConnectFlow onBack={onDone} onConnected={connected} />
      )}
    </SetupPlace>
  )
}
