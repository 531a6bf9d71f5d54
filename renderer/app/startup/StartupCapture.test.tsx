/*
 * Tests what `StartupCapture` saves of the main screen, and when. `open` mounts the capture under
 * fixed contexts, with a `Chat` that publishes the shown conversation, and `picture` lets the
 * quiet time pass and returns the last saved snapshot. The saving bridge on `window` is a mock
 * that is reset before each test. Timers are faked, so time moves only when a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'

import type { Bot } from '#contract/bots/bot.ts'
import { type StartupSnapshot, StartupSnapshotSchema } from '#contract/desktop/startupSnapshot.ts'
import type { SidebarEntry, SidebarKey } from '#contract/sidebar/sidebar.ts'
import { createTranslator } from '#contract/text/translator.ts'

import { type BrainPeer, RpcContext } from '../../base/rpc.ts'
import { SettingsContext } from '../../base/settings.ts'
import { useStartupDisplay } from '../../base/startup/display.ts'
import type { StartupDisplay } from '../../base/startup/startupDisplay.ts'
import { StartupDisplayProvider } from '../../base/startup/StartupDisplayProvider.tsx'
import type { ConversationSummary } from '../../base/summaries.ts'
import { emptyWorkspace, type Workspace, WorkspaceContext } from '../../base/workspace.ts'
import { type DisplayedConversation, useDisplayConversation } from '../../common/useDisplayConversation.ts'
import { StartupCapture } from './StartupCapture.tsx'

const at = '2026-03-05T09:00:00.000Z'
const botId = '00000000-0000-4000-8000-000000000001'
/**
 * The name of 250 characters is longer than a snapshot allows, which lets the first test see it
 * cut to 200.
 */
const bot: Bot = {
  id: botId, name: 'V'.repeat(250), isMain: true, category: 'chat', avatarShape: 'circle', avatarColor: 'teal', avatarEyes: 'dot',
  systemPrompt: '', modelProvider: null, modelId: null, thinkingLevel: 'medium', createdAt: at, updatedAt: at,
}
const entry = (conversationKey: SidebarKey): SidebarEntry =>
  ({ conversationKey, pinnedAt: null, groupId: null, hiddenAt: null, unread: false, lastReadAt: null })
const workspace: Workspace = { ...emptyWorkspace, loading: false, bots: [bot], entries: [entry(`dm:${botId}`)] }

/**
 * Even indexes are the user's and odd ones the assistant's, so `message(3, 'streaming')` is a
 * reply that is still growing.
 */
const message = (index: number, status: 'done' | 'streaming' | 'error' = 'done') =>
  ({ id: `${index}`, role: index % 2 ? 'assistant' : 'user', content: `Message ${index}`, status, createdAt: at }) as const
const messages = (count: number) => Array.from({ length: count }, (_, index) => message(index))
/**
 * Complete, ready and visible, so that a test changes only the facts it is about.
 */
const shown: DisplayedConversation =
  { botId, name: bot.name, bot, complete: true, messages: messages(3), ready: true, failed: false, visible: true }

const saved = vi.fn<(snapshot: StartupSnapshot) => Promise<void>>()
const cleared = vi.fn(() => Promise.resolve())
beforeEach(() => {
  // The reset also removes the return value. It is set again because the capture calls `catch` on
  // what `save` returns, which must therefore be a promise.
  saved.mockReset().mockResolvedValue()
  Object.defineProperty(window, 'veskbotStartup', { configurable: true, value: { save: saved, clear: cleared } })
  // Only these two are faked, and other sources of time stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})
afterEach(() => {
  vi.useRealTimers()
  Reflect.deleteProperty(window, 'veskbotStartup')
})

interface Screen {
  shown?: DisplayedConversation
  workspace?: Workspace
  /**
   * The conversation that the previous start left in its snapshot.
   */
  last?: StartupSnapshot['conversation']
}

const settings = { language: 'en', theme: 'dark', onboardingCompleted: true, openAtLogin: true, showTrayIcon: true, closeToTrayHintShown: false } as const
/**
 * Settings and translator are made once for all renders. The capture's memo depends on their
 * identity, so new ones at each render would make a new snapshot and restart its timer.
 */
const settingsValue = { settings, language: 'en', theme: 'dark', t: createTranslator('en'), update: async () => {} } as const
// The capture only asks whether there is one.
const rpc = { state: 'ready', peer: {} as BrainPeer, consumeNavigation: () => {} } as const

/**
 * Stands in for the chat: it publishes its props as the displayed conversation, and its button
 * clears the display.
 */
function Chat(conversation: DisplayedConversation) {
  const display = useStartupDisplay()
  useDisplayConversation(conversation)
  return <button onClick={() => void display?.clear()}>Clear</button>
}

async function open({ shown: conversation, workspace: known = workspace, last }: Screen) {
  // Made once per `open` and outside `screen`, so a rerender passes the same display again.
  const display: StartupDisplay = {
    systemLocale: 'en',
    ...(last && { snapshot: { version: 1, language: 'en', theme: 'dark', entries: [], inboxCount: 0, conversation: last } }),
  }
  const screen = (changed = conversation) => (
    <StartupDisplayProvider display={display}>
      <RpcContext value={rpc}>
        <SettingsContext value={settingsValue}>
          <WorkspaceContext value={{ getSnapshot: () => known, subscribe: () => () => {}, refresh: async () => {}, more: async () => {} }}>
            <StartupCapture />
            {changed && <Chat {...changed} />}
          </WorkspaceContext>
        </SettingsContext>
      </RpcContext>
    </StartupDisplayProvider>
  )
  const page = await render(screen())
  // Rerenders the same tree with another conversation, so the capture stays mounted and sees a
  // change rather than a new start.
  return { page, show: (changed: DisplayedConversation) => page.rerender(screen(changed)) }
}

/** What was saved after a while without changes, as the process would take it. */
async function picture(): Promise<StartupSnapshot | undefined> {
  // As long as the capture's quiet time, so a timer that was set before this call fires here.
  await vi.advanceTimersByTimeAsync(500)
  // The last call may be from an earlier picture. A test that expects no new one has to count the
  // calls or clear the mock first.
  const [snapshot] = saved.mock.lastCall ?? []
  // Parsing throws when the snapshot breaks the schema, so each picture that is read is also
  // checked against it.
  return snapshot && StartupSnapshotSchema.parse(snapshot)
}

test('the picture holds what a start can show, in its bounds', async () => {
  // Adding 10 keeps the suffix at two digits, 10 to 69, and so all ids at the same length. With
  // the Bot's own entry that makes 61, of which 50 may be kept.
  const keys = Array.from({ length: 60 }, (_, index): SidebarKey => `dm:00000000-0000-4000-8000-0000000000${index + 10}`)
  // `never` can't be read as a date, and the expected entry below has no time.
  const summaries = new Map<SidebarKey, ConversationSummary>([[`dm:${botId}`, { failed: 'billing', updatedAt: 'never' }]])
  const many = { ...workspace, entries: [...workspace.entries, ...keys.map(entry)], summaries, inboxCount: 2_000_000 }
  // 25 finished messages, then one that failed and one still streaming. Neither of the last two
  // may reach the picture.
  await open({ workspace: many, shown: { ...shown, messages: [...messages(25), message(25, 'error'), message(27, 'streaming')] } })
  const snapshot = await picture()
  expect(snapshot).toMatchObject({ theme: 'dark', inboxCount: 1_000_000 })
  expect(snapshot?.entries).toHaveLength(50)
  // The first entry has its Bot in the workspace. The second has none, and gets the default name
  // and look with an empty preview.
  expect(snapshot?.entries.slice(0, 2)).toEqual([
    {
      key: `dm:${botId}`, name: 'V'.repeat(200), unread: false, main: true, failed: true,
      preview: expect.stringMatching(/: The account has no credit left$/),
      avatar: { shape: 'circle', color: 'teal', eyes: 'dot' },
    },
    { key: keys[0], name: 'Vesk Bot', unread: false, preview: '', avatar: { shape: 'blob', color: 'violet', eyes: 'marks' } },
  ])
  // The conversation was shown as complete, but the picture leaves messages out and so may not
  // claim that.
  expect(snapshot?.conversation).toMatchObject({ botId, complete: false })
  // Of the finished messages 0 to 24 the last 20 stay, which are 5 to 24.
  expect(snapshot?.conversation?.messages.map(({ text }) => text)).toEqual(messages(25).slice(5).map(({ content }) => content))
})

test('a growing reply takes no new picture, a finished one does', async () => {
  const { show } = await open({ shown })
  expect((await picture())?.conversation).toMatchObject({ complete: true, messages: [{}, {}, {}] })
  await show({ ...shown, messages: [...shown.messages, message(3, 'streaming')] })
  // Lets the quiet time pass again, since a wrong second save would come only then.
  await picture()
  expect(saved).toHaveBeenCalledOnce()
  // The same fourth message, now finished, changes the picture from three messages to four.
  await show({ ...shown, messages: messages(4) })
  expect((await picture())?.conversation?.messages).toHaveLength(4)
})

test('the last conversation stays until one is shown again, unless its Bot is gone', async () => {
  const last = { botId, name: 'Vesk', messages: [] }
  // The conversation is neither ready nor showing, but its Bot still exists. Saving now would lose
  // the last conversation, so nothing is saved.
  const { page } = await open({ last, shown: { ...shown, ready: false, failed: true } })
  expect(await picture()).toBeUndefined()
  // Takes the first capture away, so that what is saved next comes from the second screen.
  await page.unmount()
  // Without the Bot, neither the last conversation nor the shown one holds the picture back or
  // gets into it.
  await open({ last, workspace: { ...workspace, bots: [] }, shown })
  expect(await picture()).not.toHaveProperty('conversation')
})

test('whoever clears the picture gets no other', async () => {
  const { page, show } = await open({ shown })
  await picture()
  // Forgets the first picture, so that `picture` returns undefined unless there is a new save.
  saved.mockClear()
  await page.getByRole('button').click()
  expect(cleared).toHaveBeenCalledOnce()
  // A fourth finished message would normally lead to a new picture, as the test of the growing
  // reply shows.
  await show({ ...shown, messages: messages(4) })
  expect(await picture()).toBeUndefined()
})
