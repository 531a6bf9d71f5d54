/*
 * Tests the question card against a pair of connected peers: the card calls on one, and the test
 * answers on the other as `brain`. They cover a draft that survives unmounting and a refused call,
 * the path by keyboard, and questions with fixed options. Each test checks both the text on the
 * card and the reply that was sent.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import type { UserQuestionPause } from '#contract/execution/question.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { RpcContext } from '../base/rpc.ts'
import { ComposerDrafts, DraftsContext } from '../common/composerDrafts.ts'
import { connectedPeers } from '../common/testPeers.ts'
import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { QuestionCard } from './QuestionCard.tsx'

/**
 * One id for all cards here: the draft is stored under it, so a card mounted later with the same
 * drafts finds the earlier text.
 */
const message = { id: crypto.randomUUID(), status: 'done', createdAt: '2026-03-04T08:00:00.000Z' } as const
const option = (id: string, label: string) => ({ id, label, description: `Allow once for ${label}` })

/**
 * Renders the card as in the inbox. `changes` overrides parts of the pause, and handing in the
 * `drafts` of an earlier call carries its unsent text over.
 */
async function ask(changes: Partial<UserQuestionPause> = {}, drafts = new ComposerDrafts()) {
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en' }))
  const [peer, brain] = connectedPeers(Methods, Events)
  const pause: UserQuestionPause = {
    reason: 'needs_user', summary: '', question: { prompt: 'Which colour?', options: [option('end', 'Blue'), option('solo', 'Green')], recommendedId: 'end' }, ...changes,
  }
  const { unmount } = await render(
    <GallerySettings>
      <RpcContext value={{ peer, state: 'ready', consumeNavigation: () => {} }}>
        <DraftsContext value={drafts}><QuestionCard inbox message={message} pause={pause} /></DraftsContext>
      </RpcContext>
    </GallerySettings>,
  )
  return { brain, drafts, unmount }
}
const answer = page.getByRole('button', { name: 'Answer' })

test('an answer in own words outlives the card, a refusal too, and reaches the Bot', async () => {
  const { drafts, unmount } = await ask()
  await page.getByRole('textbox').fill('  Red  ')
  await unmount()
  const { brain } = await ask({}, drafts)
  const receive = vi.fn<(reply: unknown) => void>()
  brain.handle('execution.question.answer', ({ reply }) => {
    receive(reply)
    // The first attempt is refused as busy and the second goes through, so the text must still be
    // there after the refusal.
    if (receive.mock.calls.length === 1) throw new RpcError(RpcErrorCodes.busy, 'run_active')
    return { ok: true }
  })
  await expect.element(page.getByText('changes no permission', { exact: false })).toBeVisible()
  // The text comes back with the draft, but the selection is the card's own state and was lost on
  // unmount, so it has to be made again.
  await page.getByRole('radio', { name: 'Write your own answer' }).click()
  await answer.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('The Bot is busy.')
  await answer.click()
  await expect.element(page.getByText('You answered: Red')).toBeVisible()
  // '  Red  ' was typed; the reply and the shown answer are both trimmed.
  expect(receive).toHaveBeenLastCalledWith({ custom: 'Red' })
})

test('by keyboard, the way to the button leads past the own answer and keeps what was chosen', async () => {
  const { brain } = await ask()
  const receive = vi.fn(() => ({ ok: true as const }))
  brain.handle('execution.question.answer', receive)
  page.getByRole('radio', { name: /^Green/ }).element().focus()
  // Space picks Green, the first Tab lands in the text field, the second on the button, and Enter
  // sends. Merely passing the field must not switch the choice to the own answer.
  await userEvent.keyboard(' {Tab}{Tab}{Enter}')
  await expect.element(page.getByText('You answered: Green')).toBeVisible()
  expect(receive).toHaveBeenCalledWith({ messageId: message.id, reply: { optionId: 'solo' } }, expect.anything())
})

test('a decision of the program is worded here, and takes no other answer', async () => {
  // With `fixedOptions` the words given in the pause are not the ones shown: the option 'end'
  // reads 'Stop here' instead of 'Blue', while its id is still what gets sent.
  const { brain } = await ask({ fixedOptions: true })
  const receive = vi.fn(() => ({ ok: true as const }))
  brain.handle('execution.question.answer', receive)
  await expect.element(page.getByRole('textbox')).not.toBeInTheDocument()
  // Even in the inbox such a question cannot be put away, however old it is.
  await expect.element(page.getByRole('button', { name: 'No longer needed' })).not.toBeInTheDocument()
  await page.getByRole('radio', { name: /^Stop here/ }).click()
  await answer.click()
  await expect.element(page.getByText('You answered: Stop here')).toBeVisible()
  expect(receive).toHaveBeenCalledWith({ messageId: message.id, reply: { optionId: 'end' } }, expect.anything())
})
