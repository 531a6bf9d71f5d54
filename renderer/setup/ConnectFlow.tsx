/*
 * Asks the brain for its providers, then shows either the choice of a service or the one step that
 * connects the chosen one. The service state is the switch: while it is undefined the choice is
 * shown, and going back from a step clears it again. The loaded list survives that, so the choice
 * reappears at once. What a step connected goes straight to onConnected as an offer of models.
 */
import { useEffect, useState } from 'react'

import type { Provider } from '#contract/providers/provider.ts'

import { useRpc } from '../base/rpc.ts'
import { useT } from '../kit/texts.ts'
import { ProxyDialog } from '../network/ProxyDialog.tsx'
import { EndpointStep } from './EndpointStep.tsx'
import { KeyStep } from './KeyStep.tsx'
import { LocalStep } from './LocalStep.tsx'
import type { ModelOffer } from './modelOffer.ts'
import { regionalName } from './regionalName.ts'
import { ServiceStep } from './ServiceStep.tsx'

/**
 * Told apart by which key is present: { provider } asks for a key, { endpoint } for an address.
 */
type Service = { provider: Provider } | { endpoint: 'local' | 'custom' }

/** The choice of a service, and what it needs to answer. */
export function ConnectFlow({ onBack, onConnected }: { onBack: () => void; onConnected: (offer: ModelOffer) => void }) {
  const t = useT()
  const { peer } = useRpc()
  const [providers, setProviders] = useState<readonly Provider[]>()
  const [service, setService] = useState<Service>()
  const [showsProxy, setShowsProxy] = useState(false)

  useEffect(() => {
    // Set to false by the cleanup, so a late answer from an earlier peer can't overwrite the list
    // of the present one.
    let current = true
    // Without a peer nothing is called and nothing is rendered; the effect runs again once there
    // is one.
    peer?.call('providers.list').then(
      (list) => {
        if (current) setProviders(list.filter(({ auth, available }) => auth === 'apiKey' && available))
      },
      // An address of one's own can still be entered.
      () => {
        // A list loaded earlier is kept; otherwise undefined becomes [], which lets the choice
        // render with only the local and custom ways.
        if (current) setProviders((known = []) => known)
      },
    )
    return () => {
      current = false
    }
  }, [peer])

  // Half of the choices would only jump when the others come.
  if (!providers) return null
  if (service) return <ConnectStep service={service} onBack={() => setService(undefined)} onConnected={onConnected} />
  return (
    <>
      <ServiceStep
        providers={providers.map((provider) => ({ ...provider, name: regionalName(provider, t) }))}
        onProvider={(provider) => setService({ provider })}
        onEndpoint={(endpoint) => setService({ endpoint })}
        onProxy={() => setShowsProxy(true)}
        onBack={onBack}
      />
      {showsProxy && <ProxyDialog close={() => setShowsProxy(false)} />}
    </>
  )
}

function ConnectStep({ service, ...ways }: { service: Service; onBack: () => void; onConnected: (offer: ModelOffer) => void }) {
  // This provider is the copy with the regional name, so the step's title matches the button that
  // was pressed.
  if ('provider' in service) return <KeyStep provider={service.provider} {...ways} />
  return service.endpoint === 'local' ? <LocalStep {...ways} /> : <EndpointStep {...ways} />
}
