/*
 * Drives the whole Composer by keyboard in a browser and checks how the command list opens,
 * narrows, takes a choice and leaves Enter to sending. `write` mounts the page on a pair of
 * connected peers, and each test decides through its handlers what the brain answers. It returns
 * with the field focused, so the tests can type straight away.
 */
import '../../kit/base.css'

import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import type { Skill } from '#contract/skills/skill.ts'

import { NavigationProvider } from '../../base/NavigationProvider.tsx'
import { RpcContext } from '../../base/rpc.ts'
import { ComposerDrafts, DraftsContext } from '../../common/composerDrafts.ts'
import { connectedPeers } from '../../common/testPeers.ts'
import { GallerySettings } from '../../gallery/GallerySettings.tsx'
import { Composer, type ComposerProps } from '../Composer.tsx'

const botId = crypto.randomUUID()
const at = '2026-03-04T08:00:00.000Z'
const conversation = { getSnapshot: () => ({ messages: [] }), subscribe: () => () => {} }
const skill = (name: string): Skill => ({
  id: crypto.randomUUID(), botId, name, description: `How to ${name}`, source: 'taught', enabled: true, lastUsedAt: null, createdAt: at, updatedAt: at,
})

async function write(serve: (brain: ReturnType<typeof connectedPeers<typeof Methods, typeof Events>>[1]) => void) {
  // The assertions match English wording, so the language is stored before anything renders.
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en' }))
  const [peer, brain] = connectedPeers(Methods, Events)
  // Handlers are registered before rendering, so that requests made on mount already find them.
  serve(brain)
  const onSend = vi.fn<ComposerProps['onSend']>()
  function Page() {
    // Kept in state so that a new render of the page reuses the same store; another one would lose
    // the typed text.
    const [drafts] = useState(() => new ComposerDrafts())
    const [commands] = useState({ owners: [{ id: botId, name: 'Rosa' }], readOnly: false })
    return (
      <DraftsContext value={drafts}>
        <Composer name="Rosa" draftKey="key" conversation={conversation} acceptsImages running={false} ready commands={commands} onSend={onSend} onStop={() => {}} />
      </DraftsContext>
    )
  }
  await render(
    <GallerySettings>
      <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}><NavigationProvider><Page /></NavigationProvider></RpcContext>
    </GallerySettings>,
  )
  await page.getByRole('textbox').click()
  return { onSend, input: page.getByRole('textbox').element() as HTMLTextAreaElement }
}

test('a command is found and taken by keyboard, and then waits for what it is to do', async () => {
  const { input, onSend } = await write((brain) => {
    brain.handle('skills.list', () => [skill('draw'), skill('write'), skill('wrap')])
    // One source fails while the other answers, which shows that the three skills stay listed
    // beside the alert.
    brain.handle('connections.commands', () => {
      throw new Error('disk')
    })
  })
  await userEvent.keyboard('/')
  await expect.element(page.getByRole('option').nth(2)).toBeVisible()
  await expect.element(page.getByRole('alert')).toHaveTextContent('could not be read')
  // `wr` leaves `write` and `wrap`. The highlight starts on the first, and going up from there
  // comes round to the last.
  await userEvent.keyboard('wr{ArrowUp}')
  await expect.element(page.getByRole('option', { name: 'wrap' })).toHaveAttribute('aria-selected', 'true')
  await userEvent.keyboard('{Enter}')
  // `/wrap ` has six characters, so a caret at 6 stands behind the space, and the Enter that took
  // the command sent nothing.
  expect([input.value, input.selectionStart, onSend.mock.calls.length]).toEqual(['/wrap ', 6, 0])
  await expect.element(page.getByRole('listbox')).not.toBeInTheDocument()
  // With nothing written after the command, Tab completes it with the word for help.
  await userEvent.keyboard('{Tab}')
  expect(input.value).toBe('/wrap help')
  await userEvent.keyboard('{Enter}')
  expect(onSend).toHaveBeenCalledOnce()
})

test('Escape puts the list away until the text changes, and a list without a match lets Enter send', async () => {
  const { onSend } = await write((brain) => {
    brain.handle('skills.list', () => [skill('draw')])
    brain.handle('connections.commands', () => ({ items: [], nextCursor: null }))
  })
  const list = page.getByRole('listbox')
  await userEvent.keyboard('/d')
  await expect.element(list).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(list).not.toBeInTheDocument()
  // The text is now `/dx`, which opens the list again without a match; the message quotes the
  // query without its slash.
  await userEvent.keyboard('x')
  await expect.element(page.getByText('no command like “dx”', { exact: false })).toBeVisible()
  await userEvent.keyboard('{Enter}')
  expect(onSend).toHaveBeenCalledOnce()
})

test('a brain that knows of no commands leaves a slash alone', async () => {
  // No handler is registered, so neither list can be served. The path must then go out on the
  // first Enter, without any status about commands.
  const { onSend } = await write(() => {})
  await userEvent.keyboard('/home/ana{Enter}')
  expect(onSend).toHaveBeenCalledOnce()
  await expect.element(page.getByRole('status').filter({ hasText: 'commands' })).not.toBeInTheDocument()
})
