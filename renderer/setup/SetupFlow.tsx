import { useEffect, useState } from 'react'

import type { Provider } from '#contract/providers/provider.ts'

import { requirePeer, useRpc } from '../shell/rpc.ts'
import { EndpointStep } from './EndpointStep.tsx'
import { KeyStep } from './KeyStep.tsx'
import { LocalStep } from './LocalStep.tsx'
import { type ModelOffer, makeDefault } from './modelOffer.ts'
import { ModelStep } from './ModelStep.tsx'
import { ServiceStep } from './ServiceStep.tsx'

type Service = { provider: Provider } | { endpoint: 'local' | 'custom' }

/** From an empty machine to a main Bot that can answer. */
export function SetupFlow({ onDone }: { onDone: () => Promise<void> }) {
  const { peer } = useRpc()
  const [providers, setProviders] = useState<readonly Provider[]>([])
  const [service, setService] = useState<Service>()
  const [offer, setOffer] = useState<ModelOffer>()

  useEffect(() => {
    let current = true
    peer?.call('providers.list').then(
      (list) => {
        if (current) setProviders(list.filter(({ auth, available }) => auth === 'apiKey' && available))
      },
      // An address of one's own can still be entered.
      () => {},
    )
    return () => {
      current = false
    }
  }, [peer])

  if (offer) {
    const choose = async (id: string): Promise<void> => {
      const brain = requirePeer(peer)
      await makeDefault(brain, await offer.prepare(brain, id))
      await onDone()
    }
    return <ModelStep models={offer.models} onBack={() => setOffer(undefined)} onChoose={choose} />
  }
  const back = (): void => setService(undefined)
  if (!service) {
    return (
      <ServiceStep
        providers={providers}
        onProvider={(provider) => setService({ provider })}
        onEndpoint={(endpoint) => setService({ endpoint })}
      />
    )
  }
  if ('provider' in service) return <KeyStep provider={service.provider} onBack={back} onConnected={setOffer} />
  const Step = service.endpoint === 'local' ? LocalStep : EndpointStep
  return <Step onBack={back} onConnected={setOffer} />
}
