/*
 * Shows the whole Bot panel with example data and without a real backend. `connectedPeers` gives
 * two ends: the panel calls through `peer`, and the handlers on `brain` answer. Edits to the Bot
 * go into React state and return to the panel as its `bot` prop, so they show as they would in the
 * app. The other example helpers add permissions, memories and hooks.
 */
import { useState } from 'react'

import { catalogIn } from '#builtin/catalog.ts'
import type { Bot } from '#contract/bots/bot.ts'
import type { BuiltinUpdatePreview } from '#contract/builtin/update.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { WorkspaceContext } from '../base/workspace.ts'
import { WorkspaceStore } from '../base/workspaceStore.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { SplitPane } from '../kit/SplitPane.tsx'
import { answerMemories, exampleMemory, exampleProposal } from '../memory/exampleMemories.ts'
import { answerPermissions } from '../permissions/examplePermissions.ts'
import { BotPanel } from './BotPanel.tsx'
import { answerBot } from './exampleBot.ts'

const time = '2026-03-04T08:15:00.000Z'
/**
 * The long name and the prompt of two lines show how the panel copes with wrapping.
 * `modelProvider` and `modelId` must match a model in the list below, or the panel would show the
 * model as gone.
 */
const first: Bot = {
  id: crypto.randomUUID(),
  name: 'Rosalind, who knows all about roses and their diseases',
  isMain: false,
  category: 'chat',
  avatarShape: 'blob',
  avatarColor: 'pink',
  avatarEyes: 'dot',
  systemPrompt: 'You look after a garden of two hundred roses.\nYou answer briefly, and ask for a picture when you are not sure.',
  description: 'Advises on roses',
  norms: '- Ask for a picture when in doubt.',
  role: { id: 'tutor', version: 1 },
  modelProvider: 'mine',
  modelId: 'large',
  thinkingLevel: 'medium',
  createdAt: time,
  updatedAt: time,
}

/**
 * Has one change to take over and one item that is kept, so both lists have something to show. Its
 * `sourceId` and `fromVersion` agree with the role of the example Bot.
 */
const update: BuiltinUpdatePreview = {
  state: 'available',
  restorable: false,
  sourceId: 'tutor',
  name: 'Tutor',
  fromVersion: 1,
  toVersion: 2,
  dismissed: false,
  revision: '0123456789abcdef',
  changes: [{ item: 'permission', action: 'update', category: 'web', from: 'never', to: 'ask' }],
  kept: [{ item: 'norms', action: 'keep', reason: 'changed' }],
}

/** Every name but "Vesk" is free. */
export function BotProfile() {
  const [bot, setBot] = useState(first)
  // The initializer keeps one pair of peers and one store for as long as the component is mounted.
  // Building them during each render would replace the connection and lose what the handlers
  // remember.
  const [{ rpc, workspace }] = useState(() => {
    const [peer, brain] = connectedPeers(Methods, Events)
    const model = { provider: 'mine', contextWindow: 200_000, input: ['text' as const], cost: { input: 3, output: 15, cacheRead: null, cacheWrite: null }, reasoning: true }
    // Only the large model reasons, so switching to the small one shows how the rows look for a
    // model without it.
    brain.handle('models.list', () => [{ ...model, id: 'large', name: 'Large 4' }, { ...model, id: 'small', name: 'Small 4', reasoning: false }])
    brain.handle('providers.list', () => [{ id: 'mine', name: 'Mine', group: 'common', auth: 'apiKey', modelCount: 2, configured: true, envDetected: false, available: true }])
    // `botId` and `expectedNorms` belong to the request and are taken out, so that they don't end
    // up as fields of the Bot.
    brain.handle('bots.update', ({ botId: _botId, expectedNorms: _expectedNorms, ...change }) => {
      if (change.name === 'Vesk') throw new RpcError(RpcErrorCodes.botNameTaken, 'bot_name_taken')
      // The handler is created once, on the first render, so it has to build on `now`; a captured
      // `bot` would undo earlier edits.
      setBot((now) => ({ ...now, ...change }))
      return first
    })
    answerPermissions(brain, first.id)
    answerBot(brain, first.id)
    answerMemories(brain, [
      exampleMemory('The climbers on the south wall get black spot every June.', 'work'),
      exampleMemory('Ask for a picture of both sides of the leaf.', 'how_to', { sources: [] }),
    ], [exampleProposal('Water the roses in the evening.')])
    // The language is read at each call, so a switch of the page's language counts from the next
    // request on. Anything but `en` gets the Chinese catalog.
    brain.handle('builtin.catalog', () => catalogIn(document.documentElement.lang === 'en' ? 'en' : 'zh'))
    brain.handle('builtin.update.preview', () => update)
    return {
      rpc: { peer, state: 'ready', consumeNavigation: () => {} } as const,
      workspace: new WorkspaceStore(),
    }
  })
  // The conversation id is simply the Bot's id, as the handlers here answer for any conversation.
  // The empty `main` only gives the split pane its other side.
  return (
    <RpcContext value={rpc}>
      <NavigationProvider>
        <WorkspaceContext value={workspace}>
          <div style={{ height: '100vh', paddingInlineStart: 280 }}>
            <SplitPane label="" size={420} onSizeChange={() => {}} pane={<BotPanel bot={bot} conversationId={first.id} />}>
              <main />
            </SplitPane>
          </div>
        </WorkspaceContext>
      </NavigationProvider>
    </RpcContext>
  )
}
