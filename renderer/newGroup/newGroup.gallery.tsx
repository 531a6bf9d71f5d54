import { useState } from 'react'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { WorkspaceProvider } from '../base/WorkspaceProvider.tsx'
import { connectedPeers } from '../common/testPeers.ts'
import { exampleGroup, exampleMembers } from '../groups/exampleGroup.ts'
import { playGroup } from '../groups/playGroup.ts'
import { Button } from '../kit/Button.tsx'
import { useT } from '../kit/texts.ts'
import { NewGroupDialog } from './NewGroupDialog.tsx'

/** Puts a group together. */
export function NewGroup() {
  const t = useT()
  const [open, setOpen] = useState(false)
  const [rpc] = useState(() => {
    const [peer, brain] = connectedPeers(Methods, Events)
    const bots = exampleMembers('Rosa', 'Anna', 'Ben', 'Researcher for international shipping, customs and insurance', '小明', 'Painter', 'Ann', 'Bo')
    playGroup(brain, { group: exampleGroup(bots.slice(0, 2)), messages: [], members: bots.map((bot) => (bot.name === 'Painter' ? { ...bot, category: 'image' } : { ...bot, description: `Helps with ${bot.name}’s things` })) })
    return { peer, state: 'ready', consumeNavigation: () => {} } as const
  })
  return (
    <RpcContext value={rpc}>
      <NavigationProvider>
        <WorkspaceProvider>
          <main style={{ padding: 24 }}>
            <Button onClick={() => setOpen(true)}>{t('workspace.newGroup')}</Button>
            {open && <NewGroupDialog close={() => setOpen(false)} />}
          </main>
        </WorkspaceProvider>
      </NavigationProvider>
    </RpcContext>
  )
}
