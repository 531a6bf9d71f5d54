/*
 * Shows the four welcome steps one by one, with example data in place of a running brain. Each
 * exported component puts one step inside `Stage`, which supplies the contexts around it: an rpc
 * value whose peer is connected to one that answers from the handlers set here, navigation, and a
 * fixed workspace of Bots. The steps' callbacks do nothing, so none of them leads on to the next.
 */
import { type ReactNode, useState } from 'react'

import { catalogIn } from '#builtin/catalog.ts'
import type { Bot } from '#contract/bots/bot.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { SettingsProvider } from '../base/SettingsProvider.tsx'
import { emptyWorkspace, WorkspaceContext } from '../base/workspace.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { useTexts } from '../kit/texts.ts'
import { answerSettings } from '../settings/exampleSettings.ts'
import { BotsStep } from './BotsStep.tsx'
import { ConnectFlow } from './ConnectFlow.tsx'
import { HelloStep } from './HelloStep.tsx'
import { MeetStep } from './MeetStep.tsx'

const ignore = (): void => {}

/**
 * The id is the name in lower case, so "OpenAI" becomes "openai". None is configured or found in
 * the environment, so each one still needs its key.
 */
const providers = ['OpenAI', 'Anthropic', 'Google', 'DeepSeek', 'OpenRouter', 'Groq'].map((name) => ({
  id: name.toLowerCase(), name, group: 'common' as const, auth: 'apiKey' as const, modelCount: 12, configured: false, envDetected: false, available: true,
}))

export const WelcomeHello = () => <Stage><HelloStep onContinue={ignore} /></Stage>
/**
 * Only this step gets a `SettingsProvider`. Its system locale is the browser's, while `Stage`
 * takes its language from `useTexts`.
 */
export const WelcomeServices = () => <Stage><SettingsProvider systemLocale={navigator.language}><ConnectFlow onBack={ignore} onConnected={ignore} /></SettingsProvider></Stage>
export const WelcomeBots = () => <Stage><BotsStep onBack={ignore} onDone={ignore} /></Stage>
export const WelcomeMeet = () => <Stage><MeetStep onBack={ignore} onDone={async () => {}} /></Stage>

function Stage({ children }: { children: ReactNode }) {
  const { language } = useTexts()
  // React keeps the first result, so the peers are connected and the handlers set before the
  // children first render. The catalogue therefore stays in the language of that render.
  const [rpc] = useState(() => {
    const [peer, brain] = connectedPeers(Methods, Events)
    answerSettings(brain)
    brain.handle('builtin.catalog', () => catalogIn(language))
    brain.handle('providers.list', () => providers)
    return { peer, state: 'ready', consumeNavigation: ignore } as const
  })
  // `getSnapshot` must give the same object each time, since a fresh one would look like a change
  // to whoever compares snapshots. So `known` is built once, outside it.
  const [workspace] = useState(() => {
    const known = { ...emptyWorkspace, bots: botsIn(language) }
    return { getSnapshot: () => known, subscribe: () => ignore, refresh: async () => {}, more: async () => {} }
  })
  return (
    <RpcContext value={rpc}>
      <NavigationProvider>
        <WorkspaceContext value={workspace}>{children}</WorkspaceContext>
      </NavigationProvider>
    </RpcContext>
  )
}

function botsIn(language: 'zh' | 'en'): Bot[] {
  const at = '2026-03-04T08:15:00.000Z'
  const common = { systemPrompt: '', category: 'chat', modelProvider: null, modelId: null, thinkingLevel: 'off', createdAt: at, updatedAt: at } as const
  const vesk = { ...common, id: 'vesk', name: 'Vesk', isMain: true, avatarShape: 'blob', avatarColor: 'violet', avatarEyes: 'marks' }
  // The first three roles become Bots under the role's own id. With the main Bot before them that
  // makes four, or fewer where the catalogue has fewer roles.
  const made = catalogIn(language).roles.slice(0, 3).map(({ id, defaultBotName: name, avatar, quickPrompts }) => ({
    ...common, id, name, quickPrompts, isMain: false, avatarShape: avatar.shape, avatarColor: avatar.color, avatarEyes: avatar.eyes,
  }))
  return [vesk, ...made]
}
