import { Activity, useEffect, useState } from 'react'

import { providerFamily } from '#contract/providers/families.ts'
import type { Provider } from '#contract/providers/provider.ts'
import type { Translator } from '#contract/text/translator.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { useT } from '../kit/texts.ts'
import { EndpointStep } from './EndpointStep.tsx'
import { KeyStep } from './KeyStep.tsx'
import { LocalStep } from './LocalStep.tsx'
import { type ModelOffer, makeDefault } from './modelOffer.ts'
import { ModelStep } from './ModelStep.tsx'
import { ServiceStep } from './ServiceStep.tsx'

type Service = { provider: Provider } | { endpoint: 'local' | 'custom' }

/** From an empty machine to a main Bot that can answer. */
export function SetupFlow({ onDone }: { onDone: () => Promise<void> }) {
  const t = useT()
  const { peer } = useRpc()
  const [providers, setProviders] = useState<readonly Provider[]>()
  const [service, setService] = useState<Service>()
  const [offer, setOffer] = useState<ModelOffer>()

  useEffect(() => {
    let current = true
    peer?.call('providers.list').then(
      (list) => {
        if (current) setProviders(list.filter(({ auth, available }) => auth === 'apiKey' && available))
      },
      // An address of one's own can still be entered.
      () => {
        if (current) setProviders((known = []) => known)
      },
    )
    return () => {
      current = false
    }
  }, [peer])

  // Half of the choices would only jump when the others come.
  if (!providers) return null
  const choose = async ({ prepare }: ModelOffer, id: string): Promise<void> => {
    const brain = requirePeer(peer)
    await makeDefault(brain, await prepare(brain, id))
    await onDone()
  }
  return (
    <>
      {/* Whoever comes back from the models finds what they entered. */}
      <Activity mode={offer ? 'hidden' : 'visible'}>
        {service ? (
          <ConnectStep service={service} onBack={() => setService(undefined)} onConnected={setOffer} />
        ) : (
          <ServiceStep
            providers={providers.map((provider) => ({ ...provider, name: regionalName(provider, t) }))}
            onProvider={(provider) => setService({ provider })}
            onEndpoint={(endpoint) => setService({ endpoint })}
          />
        )}
      </Activity>
      {offer && <ModelStep models={offer.models} onBack={() => setOffer(undefined)} onChoose={(id) => choose(offer, id)} />}
    </>
  )
}

function ConnectStep({ service, ...ways }: { service: Service; onBack: () => void; onConnected: (offer: ModelOffer) => void }) {
  if ('provider' in service) return <KeyStep provider={service.provider} {...ways} />
  return service.endpoint === 'local' ? <LocalStep {...ways} /> : <EndpointStep {...ways} />
}

/** A service asks for other keys in other regions, and has the same name there. */
function regionalName({ id, name }: Provider, t: Translator): string {
  const region = providerFamily(id)?.variants.find((variant) => variant.id === id)?.region
  return region && region !== 'global' ? `${name} · ${t(`models.region.${region}`)}` : name
}
