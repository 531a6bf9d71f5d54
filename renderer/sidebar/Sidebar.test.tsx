/*
 * Runs the whole app in a browser against a brain whose answers each test provides, and checks the
 * sidebar by what a person sees. The twoBots helper gives the common ground, a list with Vesk and
 * Rosa, and tests add handlers of their own to it. Events sent with emit stand for news from the
 * brain, while arrays filled inside handlers show what the app asked for.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'

import type { Bot } from '#contract/bots/bot.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { showApp, vesk } from '../app/testApp.tsx'
import type { BrainPeer } from '../base/rpc.ts'

/**
 * Not the main Bot, unlike what it is copied from, and with an id of its own so that keys and
 * lookups stay apart.
 */
const rosa: Bot = { ...vesk, id: crypto.randomUUID(), name: 'Rosa', isMain: false }
const topic = { id: crypto.randomUUID(), kind: 'dm', botId: rosa.id, title: 'Tulips for the north side' } as const
const time = vesk.createdAt

// Stubs and stored settings would otherwise reach the next test.
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

function twoBots(brain: BrainPeer): void {
  const entry = { pinnedAt: null, groupId: null, hiddenAt: null, unread: false, lastReadAt: null }
  brain.handle('bots.list', () => [vesk, rosa])
  // One entry for each Bot and no sections, so both stand directly in the list.
  brain.handle('sidebar.list', () => ({ entries: [vesk, rosa].map(({ id }) => ({ ...entry, conversationKey: `dm:${id}` })), groups: [] }))
  brain.handle('chat.runs', () => [])
  brain.handle('approvals.pending', () => [])
}
/**
 * Looks inside the navigation alone, as a Bot's name can also appear in the chat. The locator
 * searches anew at each check, so it can be used before and after a change.
 */
const row = (name: string | RegExp) => page.getByRole('navigation').getByRole('button', { name })

test('a row tells what its Bot does, as it happens', async () => {
  const { brain } = await showApp({}, twoBots)
  await expect.element(row(/Rosa/)).toBeVisible()
  const run = { botId: rosa.id, conversationId: topic.id, runId: crypto.randomUUID() }
  brain.emit('chat.status', { ...run, state: 'running' })
  // One pattern for name and work, so the text has to be in Rosa's own row.
  await expect.element(row(/Rosa.*Working/)).toBeVisible()
  // The run ends with an idle state and no run id, after which the row has to drop its text.
  brain.emit('chat.status', { ...run, runId: null, state: 'idle' })
  await expect.element(row(/Working/)).not.toBeInTheDocument()
})

test('a topic is found and opened without a hand leaving the keyboard', async () => {
  const asked: string[] = []
  await showApp({}, (brain) => {
    twoBots(brain)
    brain.handle('search.query', ({ query }) => {
      asked.push(query)
      // Just the complete 'tul' finds the topic, so opening it proves that the answer for the full
      // query was used.
      return { bots: [], groups: [], topics: query === 'tul' ? [topic] : [], messages: [] }
    })
    brain.handle('topics.metadata', () => ({ ...topic, veskSessionFile: null, createdAt: time, updatedAt: time }))
    brain.handle('topics.switch', () => ({ ...topic, veskSessionFile: null, createdAt: time, updatedAt: time }))
  })
  await expect.element(page.getByRole('textbox', { name: 'Message Vesk' })).toHaveFocus()
  // Control is the right modifier as long as hostPlatform() isn't 'darwin' here.
  await userEvent.keyboard('{Control>}k{/Control}lilies')
  await expect.element(page.getByText('Nothing found')).toBeVisible()
  // With nothing found there is no row to press, so Enter must leave the open chat as it is.
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('textbox', { name: 'Message Vesk' })).toBeVisible()
  // The shortcut selects 'lilies', so 'tul' replaces it. Enter follows at once, without waiting
  // for results, and must take effect when they come.
  await userEvent.keyboard('{Control>}k{/Control}tul{Enter}')
  await expect.element(page.getByRole('textbox', { name: 'Message Rosa' })).toBeVisible()
  // Opening the topic empties the search, which brings the normal list back.
  await expect.element(row(/Vesk/)).toBeVisible()
  expect(asked.at(-1)).toBe('tul')
})

test('a Bot keeps the field open for another name when its new one is taken', async () => {
  const names: (string | undefined)[] = []
  await showApp({}, (brain) => {
    twoBots(brain)
    brain.handle('bots.update', ({ name }) => {
      names.push(name)
      if (name === 'Vesk') throw new RpcError(RpcErrorCodes.botNameTaken, 'bot_name_taken')
      return { ...rosa, name: name ?? '' }
    })
  })
  const rename = async (): Promise<void> => {
    await row(/Rosa/).click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'Rename' }).click()
    await expect.element(page.getByRole('textbox', { name: 'Name' })).toHaveFocus()
  }
  await rename()
  // The old name is selected, so this types over it. Escape then has to drop the text without a
  // call, which the last check confirms.
  await userEvent.keyboard('Never{Escape}')
  await expect.element(row(/Rosa/)).toBeVisible()
  await rename()
  await userEvent.keyboard('Vesk{Enter}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Another Bot is called “Vesk”.')
  await page.getByRole('textbox', { name: 'Name' }).fill('Rosalie')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('textbox', { name: 'Name' })).not.toBeInTheDocument()
  // The refused name and the accepted one, in order, each sent once. 'Never' is missing because it
  // was cancelled, and a second save on blur would show up here as a double.
  expect(names).toEqual(['Vesk', 'Rosalie'])
})

test('that commands are held back is said until a look shows that they are not', async () => {
  const { brain } = await showApp({}, (peer) => {
    twoBots(peer)
    peer.handle('runtime.commands.get', () => ({ paused: 'stuck' }))
    // Still stuck, so the button must leave the notice in place and add the text of the failed
    // check.
    peer.handle('runtime.commands.recheck', () => ({ paused: 'stuck' }))
  })
  const alert = page.getByRole('alert')
  await expect.element(alert).toHaveTextContent('A command can’t be ended')
  await page.getByRole('button', { name: 'Check again' }).click()
  await expect.element(alert).toHaveTextContent('It is still running.')
  // An event alone clears the notice, together with the error left by the check before.
  brain.emit('runtime.commands', { paused: null })
  await expect.element(alert).not.toBeInTheDocument()
})
