import { useState } from 'react'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import type { Provider } from '#contract/providers/provider.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { SettingsScreen } from '../settings/SettingsScreen.tsx'

const provider = { group: 'common', auth: 'apiKey', modelCount: 12, configured: true, envDetected: false, available: true } as const
const providers: readonly Provider[] = [
  { ...provider, id: 'openai', name: 'OpenAI', keyHint: 'x9Qa' },
  { ...provider, id: 'own', name: 'The laboratory’s own models in the cellar', auth: 'custom', baseUrl: 'https://models.cellar.laboratory.example.com/v1', modelCount: 1 },
  { ...provider, id: 'google', name: 'Google', configured: false },
]

export function ModelSettings() {
  const [rpc] = useState(() => {
    const [peer, brain] = connectedPeers(Methods, Events)
    const model = { provider: 'openai', contextWindow: 200_000, input: ['text' as const], cost: { input: 3, output: 15, cacheRead: null, cacheWrite: null }, reasoning: true }
    brain.handle('models.list', () => [{ ...model, id: 'large', name: 'Large 4' }, { ...model, id: 'small', name: 'Small 4', reasoning: false }])
    brain.handle('providers.list', () => [...providers])
    return { peer, state: 'ready', consumeNavigation: () => {} } as const
  })
  return (
    <RpcContext value={rpc}>
      <NavigationProvider>
        <SettingsScreen section="models" onClose={() => {}} />
      </NavigationProvider>
    </RpcContext>
  )
}
