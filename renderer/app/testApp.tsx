/*
 * Mounts the whole application in a browser test against a brain that runs in the same page. The
 * two talk through a MessageChannel: one port goes to the page through the stubbed `veskbot`
 * global, the other feeds a peer with canned answers. Reading, saving and changing settings share
 * one variable, so the test and the page see the same values. The global has to be stubbed before
 * the render, and `leave` works by handing the page a second port later.
 */
import '../main.css'

import { vi } from 'vitest'
import { render } from 'vitest-browser-react'

import type { Bot } from '#contract/bots/bot.ts'
import type { MainBridge } from '#contract/desktop/bridge.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { createPeer } from '#contract/rpc/peer.ts'
import type { Settings } from '#contract/settings/settings.ts'

import type { BrainPeer } from '../base/rpc.ts'
import { App } from './App.tsx'

const time = '2026-03-04T08:15:00.000Z'

export const vesk: Bot = {
  id: '5e3c9d52-1a6b-4c5e-9d53-6c1d8f0b7a11',
  name: 'Vesk',
  isMain: true,
  category: 'chat',
  avatarShape: 'blob',
  avatarColor: 'violet',
  avatarEyes: 'marks',
  systemPrompt: '',
  modelProvider: 'mine',
  modelId: 'model',
  thinkingLevel: 'off',
  createdAt: time,
  updatedAt: time,
}

export interface TestApp {
  brain: BrainPeer
  settings: () => Settings
  /** Changes them from elsewhere. */
  change: (patch: Partial<Settings>) => void
  /** Takes the brain away; the returned function brings the next one, with the answers that the first one began with. */
  leave: () => () => void
}

/** Shows the whole application over a brain that the test plays, with one Bot in it; the test can change the answers before. */
export async function showApp(changes: Partial<Settings> = {}, prepare?: (brain: BrainPeer) => void): Promise<TestApp> {
  let settings: Settings = {
    language: 'en',
    theme: 'light',
    onboardingCompleted: true,
    openAtLogin: false,
    showTrayIcon: true,
    closeToTrayHintShown: false,
    ...changes,
  }
  const entry = { pinnedAt: null, groupId: null, hiddenAt: null, unread: false, lastReadAt: null }
  // Builds a fresh channel and peer at each call, yet reads the shared `settings`, so a second
  // brain answers with the settings as they are by then.
  const createBrain = (): { brain: BrainPeer; port: MessagePort } => {
    const { port1, port2 } = new MessageChannel()
    const brain = createPeer(
      {
        post: (message) => port2.postMessage(message),
        onMessage(listener) {
          // Assigning `onmessage` also starts the port, so messages that were queued earlier are
          // delivered from here on.
          port2.onmessage = ({ data }: MessageEvent<unknown>) => listener(data)
          return () => port2.close()
        },
      },
      { methods: Methods, events: Events },
    )
    brain.handle('settings.get', () => settings)
    // `initializeMainBot` is an instruction, not a setting, so it is split off before the merge.
    // The assignment is also the answer: the merged settings.
    brain.handle('settings.set', ({ initializeMainBot: _initializeMainBot, ...patch }) => (settings = { ...settings, ...patch }))
    brain.handle('bots.list', () => [vesk])
    brain.handle('bots.profile', () => ({ bot: vesk, memories: [], proposals: [], permissionOverrides: {} }))
    brain.handle('groups.list', () => [])
    brain.handle('sidebar.list', () => ({ entries: [{ ...entry, conversationKey: `dm:${vesk.id}` }], groups: [] }))
    brain.handle('topics.list', () => [])
    brain.handle('topics.metadata', ({ botId, topicId }) => ({
      id: topicId, kind: 'dm', botId, title: 'A topic', veskSessionFile: null, createdAt: time, updatedAt: time,
    }))
    brain.handle('chat.history', () => [])
    brain.handle('chat.retryDraft', () => null)
    brain.handle('approvals.pending', () => [])
    brain.handle('app.getInfo', () => ({ version: '1.0.0', platform: 'linux', dataDir: '/data', veskVersion: '1.0.0' }))
    brain.handle('app.dependencies', () => [])
    // Comes after the default handlers and before the port is handed out, for the brain after a
    // `leave` too.
    prepare?.(brain)
    return { brain, port: port1 }
  }

  const { brain, port } = createBrain()
  // Does nothing until the page subscribes through `onPort`; from then on it passes a port to the
  // page's own callback.
  let connect = (_next: MessagePort): void => {}
  const bridge: Pick<MainBridge, 'onPort'> = {
    onPort(callback) {
      connect = (next) => callback(next, { scheduled: false })
      connect(port)
      return () => {}
    },
  }
  vi.stubGlobal('veskbot', bridge)
  // As high as the window, like the real page's.
  const container = document.body.appendChild(document.createElement('div'))
  container.id = 'root'
  await render(<App systemLocale="en-GB" />, { container })
  return {
    brain,
    // A function, because every change replaces the object and a plain property would keep showing
    // the first one.
    settings: () => settings,
    change(patch) {
      settings = { ...settings, ...patch }
      brain.emit('settings.changed', settings)
    },
    leave() {
      // Imitates the status message that tells the page of a restart. It goes through the window,
      // as the port belongs to the brain that is leaving.
      const envelope = { jsonrpc: '2.0', method: 'brain.status', params: { seq: 1, payload: { state: 'restarting' } } }
      window.dispatchEvent(new MessageEvent('message', { source: window, data: { type: 'veskbot:status', envelope } }))
      return () => connect(createBrain().port)
    },
  }
}
