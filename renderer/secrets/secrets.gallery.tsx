/*
 * Shows the secrets and accounts sections with example data. The example handlers are put on one
 * of two connected peers, and the other is given to the sections through RpcContext, so they make
 * their calls as usual. The Bots come from a fixed workspace.
 */
import { useState } from 'react'

import type { Bot } from '#contract/bots/bot.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { RpcContext } from '../base/rpc.ts'
import { emptyWorkspace, WorkspaceContext } from '../base/workspace.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { SettingsPage } from '../kit/settings/SettingsPage.tsx'
import { Accounts } from './Accounts.tsx'
import { answerAccounts } from './exampleAccounts.ts'
import { answerSecrets } from './exampleSecrets.ts'
import { Secrets } from './Secrets.tsx'

const time = '2026-03-04T08:15:00.000Z'
const bot = (name: string, avatarColor: string): Bot => ({
  id: crypto.randomUUID(), name, avatarColor, isMain: false, category: 'chat', avatarShape: 'blob', avatarEyes: 'dot', systemPrompt: '',
  modelProvider: null, modelId: null, thinkingLevel: 'off', createdAt: time, updatedAt: time,
})
/**
 * The second Bot, with the long name, is the one the example secret and account are assigned to.
 */
const bots = [bot('Vesk', 'violet'), bot('Rosalind, who knows all about roses and their diseases', 'pink'), bot('Ada', 'blue')]
const workspace = { ...emptyWorkspace, loading: false, bots }
/**
 * The snapshot is one constant object, so there is nothing to announce and subscribing does
 * nothing.
 */
const source = { getSnapshot: () => workspace, subscribe: () => () => {}, refresh: async () => {}, more: async () => {} }

/** The person's secrets; a press on one opens it. */
export function SecretSettings() {
  // The initializer runs once per mount; making the peers in the render itself would give a new
  // peer and fresh example data each time. The handlers are in place before the peer is handed
  // out, so the first reads find them.
  const [rpc] = useState(() => {
    const [peer, brain] = connectedPeers(Methods, Events)
    answerSecrets(brain, bots[1]?.id ?? '')
    answerAccounts(brain, bots[1]?.id ?? '')
    return { peer, state: 'ready', consumeNavigation: () => {} } as const
  })
  return (
    <RpcContext value={rpc}>
      <WorkspaceContext value={source}>
        <main style={{ maxWidth: 760, margin: '32px auto' }}>
          <SettingsPage>
            <Secrets />
            <Accounts />
          </SettingsPage>
        </main>
      </WorkspaceContext>
    </RpcContext>
  )
}
