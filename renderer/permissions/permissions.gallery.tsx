/*
 * Shows the permissions page of the settings on its own, with example answers in place of a real
 * connection. A connected pair of peers is made, the brain's side is given its handlers, and the
 * other side is passed down through the context that the screen reads.
 */
import { useState } from 'react'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { SettingsProvider } from '../base/SettingsProvider.tsx'
import { WorkspaceContext } from '../base/workspace.ts'
import { WorkspaceStore } from '../base/workspaceStore.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { answerSettings } from '../settings/exampleSettings.ts'
import { SettingsScreen } from '../settings/SettingsScreen.tsx'
import { answerPermissions } from './examplePermissions.ts'

const workspace = new WorkspaceStore()

export function PermissionSettings() {
  // The initializer keeps one pair for the life of the component, so a new render doesn't reset
  // the example data. The handlers are registered before the peer is handed out, so the first
  // request finds an answer.
  const [rpc] = useState(() => {
    const [peer, brain] = connectedPeers(Methods, Events)
    answerSettings(brain)
    answerPermissions(brain, crypto.randomUUID())
    return { peer, state: 'ready', consumeNavigation: () => {} } as const
  })
  return (
    <RpcContext value={rpc}>
      <SettingsProvider systemLocale={navigator.language}>
        <NavigationProvider>
          <WorkspaceContext value={workspace}>
            <SettingsScreen section="permissions" onClose={() => {}} />
          </WorkspaceContext>
        </NavigationProvider>
      </SettingsProvider>
    </RpcContext>
  )
}
