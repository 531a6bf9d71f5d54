/*
 * Exhibits the panels, the corner notice and several update states without a real application
 * behind them. ExampleBrain answers the RPC calls and a stub bridge plays the updater, so the
 * panels run their own code on fixed data. The available state sets notice, so the corner notice
 * shows until the updates panel opens and holds it back.
 */
import { type ReactNode, useMemo, useState } from 'react'

import type { DesktopUpdateState } from '#contract/desktop/updates.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import type { AppPanel } from '../base/navigation.ts'
import { RpcContext } from '../base/rpc.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { Exhibit, Exhibition } from '../gallery/Exhibit.tsx'
import { useWords } from '../gallery/useWords.ts'
import { Button } from '../kit/Button.tsx'
import { Dialog } from './app-panel.dialog.tsx'
import { UpdateNotice } from './UpdateNotice.tsx'
import { UpdatesProvider } from './UpdatesProvider.tsx'
import { UpdateStatus } from './UpdateStatus.tsx'

export function AppPanels() {
  const say = useWords()
  const [panel, setPanel] = useState<AppPanel>()
  return (
    <ExampleBrain>
      <UpdatesProvider bridge={updater({ ...found, notice: true })}>
        <Exhibition>
          <Exhibit name="Panels of the application">
            {(['about', 'feedback', 'updates'] as const).map((name) => (
              <Button key={name} id={name} variant="secondary" onClick={() => setPanel(name)}>{name}</Button>
            ))}
          </Exhibit>
          <Exhibit name={say('更新', 'Updates')}>
            <div style={{ display: 'grid', gap: 32, width: 320 }}>
              {states.map((state, index) => <UpdateStatus key={index} state={state} place="panel" />)}
            </div>
          </Exhibit>
        </Exhibition>
        <UpdateNotice />
        {panel && <Dialog key={panel} state={panel} close={() => setPanel(undefined)} />}
      </UpdatesProvider>
    </ExampleBrain>
  )
}

/**
 * The base for all examples: an installable update with notes in both languages.
 */
const found = {
  phase: 'available',
  currentVersion: '1.4.0',
  version: '1.5.0',
  installable: true,
  notice: false,
  notes: {
    zh: ['可以在远程电脑上选择工作文件夹', '启动更快'],
    en: ['Choose folders on remote computers', 'Starts faster'],
  },
} as const satisfies DesktopUpdateState & { notes: object }

/**
 * Each entry brings out another set of buttons: a download link with a reason, cancel beside a bar
 * at 42, restart, and the download link after a failed install. The last keeps its notes, yet they
 * don't show in the error phase.
 */
const states: readonly DesktopUpdateState[] = [
  { ...found, notes: undefined, installable: false, reason: 'linux_deb' },
  { ...found, notes: undefined, phase: 'downloading', percent: 42 },
  { ...found, notes: undefined, phase: 'downloaded' },
  { ...found, phase: 'error', error: 'install' },
]

/**
 * Answers every action with the same state and never pushes one, so clicking a button changes
 * nothing in the exhibit.
 */
const updater = (state: DesktopUpdateState) => ({ run: async () => state, onState: () => () => {} })

/** Answers what the panels ask. */
function ExampleBrain({ children }: { children: ReactNode }) {
  // Made once, as a new peer at each render would make the panels fetch again.
  const value = useMemo(() => {
    const [peer, brain] = connectedPeers(Methods, Events)
    // The part after the colon shows that appVersion cuts it off, leaving 1.4.0.
    brain.handle('app.getInfo', () => ({ version: '1.4.0:abc', platform: 'linux', dataDir: '~/.vesk', veskVersion: '0.9.2' }))
    // At 130 entries the list needs its button for more twice. Every seventh, from index 0 on, has
    // the other license, which gives a search 19 hits.
    brain.handle('app.dependencies', () =>
      Array.from({ length: 130 }, (_, index) => ({ name: `component-${index}`, version: '2.1.0', license: index % 7 ? 'MIT' : 'Apache-2.0' })),
    )
    // Accepts the report and opens nothing.
    brain.handle('app.openFeedback', () => null)
    return { peer, state: 'ready' as const, consumeNavigation: () => {} }
  }, [])
  return <RpcContext value={value}>{children}</RpcContext>
}
