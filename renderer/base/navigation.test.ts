/*
 * Runs the navigation operations against a plain variable instead of React. Each operation hands
 * an updater to the callback given to `createNavigationOperations`, which applies it to `state` at
 * once, so the next line can check the result. `state` is shared by the whole file and put back to
 * an empty chat before each test.
 */
import { beforeEach, expect, test } from 'vitest'

import type { View } from './navigation.ts'
import { createNavigationOperations, type State } from './navigationOperations.ts'

let state: State
const go = createNavigationOperations((next) => (state = next(state)))
const start = (view: View = { name: 'chat' }): void => void (state = { view, revisions: {}, returns: {} })
beforeEach(() => start())

test('a view closes what stood over the last one, and keeps the panel of the Bot it talks to', () => {
  go.openBotPanel('a', 'memory')
  expect(state).toMatchObject({ view: { name: 'chat', botId: 'a' }, botPanel: { botId: 'a', tab: 'memory' } })
  go.openSettings('models')
  go.navigate({ name: 'chat', botId: 'a', topicId: 'older' })
  expect([state.settingsOverlay, state.botPanel?.botId]).toEqual([undefined, 'a'])
  // With `keepChat` the view stays on topic "older" of Bot a, although the panel now belongs to b.
  go.openBotPanel('b', 'details', true)
  expect(state).toMatchObject({ view: { topicId: 'older' }, botPanel: { botId: 'b' } })
  go.navigate({ name: 'chat', groupId: 'g', botId: 'b' })
  expect(state.botPanel).toBeUndefined()
})

test('closing a view leads back to where it opened, without repeating what was asked there once', () => {
  const chat: View = { name: 'chat', botId: 'a', focus: { messageId: 'm' }, approvalFocus: { id: 'x' }, groupPanel: 'tasks' }
  const ways = [
    [() => go.openPage('routines'), () => go.closePage('routines')],
    [() => go.openWorkspace({ name: 'inbox' }), go.closeWorkspace],
    [() => go.openAudit('a'), go.closeAudit],
  ] as const
  for (const [open, close] of ways) {
    start(chat)
    open()
    // Opening the page that is already open must not record that page as its own way back.
    open()
    close()
    expect(state.view).toEqual({ name: 'chat', botId: 'a' })
    close()
    expect(state.view).toEqual({ name: 'chat', botId: 'a' })
  }
  // Nothing was recorded for "teach", so closing it falls back to a bare chat.
  go.closePage('teach')
  expect(state.view).toEqual({ name: 'chat' })
})

test('what was asked once is taken back only by whoever did just that', () => {
  // Equal in content but another object: a focus is matched by identity, so this one takes nothing
  // back.
  const older = { messageId: 'm' }
  start({ name: 'chat', botId: 'a', focus: { messageId: 'm' } })
  go.consumeChatFocus(older)
  expect(state.view).toHaveProperty('focus', { messageId: 'm' })
  go.showDialog({ owner: 'app-panel', key: '2', state: 'about' })
  go.closeDialog('1')
  expect(state.dialog?.key).toBe('2')
  go.openSettings('passwords')
  expect([state.dialog, state.settingsOverlay]).toEqual([undefined, { section: 'permissions', target: 'passwords' }])
})
