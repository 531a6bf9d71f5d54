import { useState } from 'react'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { SettingsProvider } from '../base/SettingsProvider.tsx'
import { connectedPeers } from '../common/testPeers.ts'
import { answerSettings } from './exampleSettings.ts'
import { SettingsScreen } from './SettingsScreen.tsx'

export function GeneralSettings() {
  const [rpc] = useState(() => {
    const [peer, brain] = connectedPeers(Methods, Events)
    answerSettings(brain)
    return { peer, state: 'ready', consumeNavigation: () => {} } as const
  })
  return (
    <RpcContext value={rpc}>
      <SettingsProvider systemLocale={navigator.language}>
        <NavigationProvider>
          <SettingsScreen section="general" onClose={() => {}} />
        </NavigationProvider>
      </SettingsProvider>
    </RpcContext>
  )
}
