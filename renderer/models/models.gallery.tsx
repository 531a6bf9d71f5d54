/*
 * Renders the model settings in four states against a made-up backend. Each export opens the same
 * settings screen with another target, and Settings answers the screen's RPC calls from fixed data
 * through a connected pair of peers. Nothing is stored, so the handlers return the same answers
 * however often they are asked.
 */
import { useState } from 'react'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import type { Provider } from '#contract/providers/provider.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import type { SettingsTarget } from '../base/navigation.ts'
import { RpcContext } from '../base/rpc.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { SettingsScreen } from '../settings/SettingsScreen.tsx'

/**
 * Common base of the entries below; each overrides just what makes it differ.
 */
const provider = { group: 'common', auth: 'apiKey', modelCount: 12, configured: true, envDetected: false, available: true } as const
const others: readonly (readonly [string, Provider['group']])[] = [
  ['Anthropic', 'common'], ['DeepSeek', 'common'], ['OpenRouter', 'gateway'], ['Vercel AI Gateway', 'gateway'], ['Groq', 'fast'], ['Cerebras', 'fast'],
  ['Google Vertex AI', 'cloud'], ['Z.ai GLM Coding Plan', 'other'],
]
/**
 * Mixes connected and unconnected providers of several groups. The long name and address of the
 * second one show how the layout copes with them.
 */
const providers: readonly Provider[] = [
  { ...provider, id: 'openai', name: 'OpenAI', keyHint: 'x9Qa' },
  { ...provider, id: 'own', name: 'The laboratory’s own models in the cellar', auth: 'custom', baseUrl: 'https://models.cellar.laboratory.example.com/v1', modelCount: 1 },
  { ...provider, id: 'google', name: 'Google', configured: false },
  ...others.map(([name, group]) => ({ ...provider, id: name.toLowerCase(), name, group, configured: false })),
  { ...provider, id: 'azure', name: 'Azure OpenAI', group: 'cloud', auth: 'cloud' },
]

export const ModelSettings = () => <Settings />
export const ModelProvider = () => <Settings target="provider:openai" />
export const ModelCloudAccount = () => <Settings target="provider:azure" />
export const ModelProviderOfOnesOwn = () => <Settings target="provider:own" />

function Settings({ target }: { target?: SettingsTarget }) {
  // The initializer runs once per mount, so rerenders keep the same peers and handlers.
  const [rpc] = useState(() => {
    const [peer, brain] = connectedPeers(Methods, Events)
    const model = { provider: 'openai', contextWindow: 200_000, input: ['text' as const], cost: { input: 3, output: 15, cacheRead: null, cacheWrite: null }, reasoning: true }
    brain.handle('models.list', () => [{ ...model, id: 'large', name: 'Large 4' }, { ...model, id: 'small', name: 'Small 4', reasoning: false }])
    brain.handle('providers.list', () => [...providers])
    // Reports a refused key for each model asked about, which lets the error state be seen.
    brain.handle('models.health', ({ models }) => models.map(() => 'auth_failed' as const))
    brain.handle('providers.getConfig', () => ({ providerId: 'azure', endpoint: 'https://laboratory.example.com', apiVersion: '2024-10-21', deployments: { 'gpt-5': 'laboratory-gpt' } }))
    // One model has no limits and the other has a context window of its own, so both kinds of
    // summary appear: 128,000 with a guess for the first, 64,000 without one for the second. The
    // header name makes the note about saved headers show.
    brain.handle('customProviders.get', ({ providerId }) => ({
      id: providerId, name: 'The laboratory’s own models in the cellar', baseUrl: 'https://models.cellar.laboratory.example.com/v1', api: 'openai-completions',
      models: [{ id: 'gpt-oss-120b' }, { id: 'cellar-2-large', contextWindow: 64_000 }], hasApiKey: true, hasHeaders: true, headerNames: ['x-team'],
    }))
    // Names each model as its own source, which is what the summary quotes as the basis of its
    // guess.
    brain.handle('customProviders.resolveModels', ({ models }) => ({
      models: models.map((one) => ({ ...one, capabilities: { contextWindow: 128_000, maxTokens: 32_000, input: ['text' as const], reasoning: true, thinkingLevels: ['off' as const], inferredFrom: { provider: 'openai', id: one.id } } })),
    }))
    // Only the peer does any work here; the state is fixed and consuming a navigation does
    // nothing.
    return { peer, state: 'ready', consumeNavigation: () => {} } as const
  })
  return (
    <RpcContext value={rpc}>
      <NavigationProvider>
        <SettingsScreen section="models" {...(target && { target })} onClose={() => {}} />
      </NavigationProvider>
    </RpcContext>
  )
}
