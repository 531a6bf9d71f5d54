/*
 * Shows the dialog for new groups in two situations, with many Bots and with a single one, without
 * a real backend. Two connected peers stand in for the line between app and backend: the app gets
 * one, and handlers on the other answer its calls. The real providers sit in between, so the
 * dialog runs through the same hooks as in the app.
 */
import { useState } from 'react'

import { catalogIn } from '#builtin/catalog.ts'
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
export const NewGroup = () => <Example names={['Rosa', 'Anna', 'Ben', 'Researcher for international shipping, customs and insurance', '小明', 'Painter', 'Ann', 'Bo']} />

/** With a single Bot, only a group that comes with its members can be made. */
export const FirstGroup = () => <Example names={['Vesk']} />

function Example({ names }: { names: readonly string[] }) {
  const t = useT()
  const [open, setOpen] = useState(false)
  // Set up in the state initializer, so it happens once per example. Done on each render, it would
  // hand the providers a new connection each time.
  const [rpc] = useState(() => {
    const [peer, brain] = connectedPeers(Methods, Events)
    const bots = exampleMembers(...names)
    // The Painter becomes an image Bot, which gives the picker its second section and the group a
    // member of another kind. The others get a description to fill their second line.
    playGroup(brain, { group: exampleGroup(bots.slice(0, 2)), messages: [], members: bots.map((bot) => (bot.name === 'Painter' ? { ...bot, category: 'image' } : { ...bot, description: `Helps with ${bot.name}’s things` })) })
    // Reads the language at each call, so an answer follows the language the page has at that
    // moment.
    const catalog = () => catalogIn(document.documentElement.lang === 'en' ? 'en' : 'zh')
    brain.handle('builtin.catalog', catalog)
    // Answers for the first requested group only, which is enough as the dialog picks one at a
    // time.
    brain.handle('builtin.plan', ({ groups: [templateId] }) => {
      const group = catalog().groups.find(({ id }) => id === templateId)
      if (!group) throw new Error('There is no such group')
      const planned = group.members.map((roleId) => ({ roleId, name: catalog().roles.find(({ id }) => id === roleId)?.defaultBotName ?? roleId }))
      const { name, coordinator, members, announcement } = group
      // The second planned member is passed off as the fourth Bot, to show how a reused one looks.
      // With a single Bot there is no bots[3], so all members appear as new. The counts are fixed
      // and don't follow the plan.
      return {
        groups: [{ templateId: group.id, name, coordinator, members, announcement }],
        bots: planned.map((bot, index) => (index === 1 && bots[3] ? { ...bot, existingBotId: bots[3].id, existingBotName: bots[3].name } : bot)),
        counts: { groups: 1, newBots: 2, maxGroups: 3, maxBots: 10 },
      }
    })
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
