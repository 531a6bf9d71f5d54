/*
 * Shows the dialog for a new Bot on a page of its own, joined to a second peer that answers with
 * made-up data. A button opens the same `Dialog` that the app uses, and the providers around it
 * supply the peer, the navigation and the workspace that it looks for in its contexts.
 */
import { useState } from 'react'

import { catalogIn } from '#builtin/catalog.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { WorkspaceContext } from '../base/workspace.ts'
import { WorkspaceStore } from '../base/workspaceStore.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { Button } from '../kit/Button.tsx'
import { useT } from '../kit/texts.ts'
import { Dialog } from './new-chat.dialog.tsx'

/**
 * Made once, outside the component, so that renders share it.
 */
const workspace = new WorkspaceStore()

export function NewBot() {
  const t = useT()
  const [open, setOpen] = useState(false)
  // The initializer keeps one pair of peers over all renders; called in the body, each render
  // would connect a new pair.
  const [rpc] = useState(() => {
    const [peer, brain] = connectedPeers(Methods, Events)
    const model = { provider: 'mine', contextWindow: 200_000, input: ['text' as const], cost: { input: 3, output: 15, cacheRead: null, cacheWrite: null }, reasoning: true }
    // One model reasons and the other doesn't, so the form can be tried with both kinds.
    brain.handle('models.list', () => [{ ...model, id: 'large', name: 'Large 4' }, { ...model, id: 'small', name: 'Small 4', reasoning: false }])
    brain.handle('providers.list', () => [])
    const bot = { name: 'Rosalind', description: 'Advises on roses', systemPrompt: 'You look after a garden of two hundred roses.', norms: '- Ask for a picture when in doubt.', avatarShape: 'blob', avatarColor: 'pink', avatarEyes: 'dot' }
    // Rosalind has a permission and two skills left out, Ada has neither, so the preview can be
    // seen with and without them.
    brain.handle('teams.pickFile', () => ({ previewId: crypto.randomUUID(), expiresAt: new Date().toISOString(), bots: [{ ...bot, permissions: { web: 'never' }, leftOut: 2 }, { ...bot, name: 'Ada', avatarColor: 'teal', permissions: {}, leftOut: 0 }], groups: [{ name: 'Garden', members: ['Rosalind', 'Ada'], announcement: 'Speak plainly.' }] }))
    // Read at each call, so the roles follow the page's language; whatever isn't `en` gets the
    // `zh` catalog.
    brain.handle('builtin.catalog', () => catalogIn(document.documentElement.lang === 'en' ? 'en' : 'zh'))
    return { peer, state: 'ready', consumeNavigation: () => {} } as const
  })
  return (
    <RpcContext value={rpc}>
      <NavigationProvider>
        <WorkspaceContext value={workspace}>
          <main style={{ padding: 24 }}>
            <Button onClick={() => setOpen(true)}>{t('workspace.newBot')}</Button>
            {open && <Dialog state={{ kind: 'bot' }} close={() => setOpen(false)} />}
          </main>
        </WorkspaceContext>
      </NavigationProvider>
    </RpcContext>
  )
}
