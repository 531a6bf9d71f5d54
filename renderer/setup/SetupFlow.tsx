import { Activity, useState } from 'react'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { ConnectFlow } from './ConnectFlow.tsx'
import { type ModelOffer, makeDefault } from './modelOffer.ts'
import { ModelStep } from './ModelStep.tsx'

/** From an empty machine to a main Bot that can answer. */
export function SetupFlow({ onDone }: { onDone: () => Promise<void> }) {
  const { peer } = useRpc()
  const [offer, setOffer] = useState<ModelOffer>()
  const choose = async ({ prepare }: ModelOffer, id: string): Promise<void> => {
    const brain = requirePeer(peer)
    await makeDefault(brain, await prepare(brain, id))
    await onDone()
  }
  return (
    <>
      {/* Whoever comes back from the models finds what they entered. */}
      <Activity mode={offer ? 'hidden' : 'visible'}>
        <ConnectFlow onConnected={setOffer} />
      </Activity>
      {offer && <ModelStep models={offer.models} onBack={() => setOffer(undefined)} onChoose={(id) => choose(offer, id)} />}
    </>
  )
}
