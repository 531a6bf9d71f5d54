/*
 * Checks in a browser how a message looks and answers to clicks and keys: folded steps, a failed
 * reply, a long command, attachments, an answered question and a system event. The tests spread
 * one finished reply and change what they are about, then render it through a helper that supplies
 * settings, peer, navigation and scene. What a test does not set itself, such as the output of a
 * command, comes from the example peer.
 */
import '../kit/base.css'

import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import type { Message } from '#contract/chat/message.ts'
import type { ToolCallRecord } from '#contract/tools/toolCall.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { RpcContext } from '../base/rpc.ts'
import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { ChatMessage } from './ChatMessage.tsx'
import { exampleBrain } from './exampleBrain.ts'
import { type MessageScene, MessageSceneContext } from './scene.ts'
import type { ShownMessage } from './shownMessage.ts'

/**
 * Serves as message, conversation, run and Bot alike, since no test has to tell these apart.
 */
const id = '00000000-0000-4000-8000-000000000001'
const at = '2026-03-04T08:00:00.000Z'
const reply: Message = {
  id, conversationId: id, role: 'assistant', content: 'Done.', status: 'done', runId: id, errorCode: null, usage: null, createdAt: at, updatedAt: at,
}
/**
 * The number keeps the calls of one message distinct: 1 gives call-1. Without an exit code the
 * step has null.
 */
const step = (number: number, tool: string, summary: string, exitCode: number | null = null): ToolCallRecord => ({
  id, toolCallId: `call-${number}`, tool, summary, status: 'done', exitCode, durationMs: 10, createdAt: at, finishedAt: at,
})
/**
 * The functions are mocks, so a test can ask what the message handed on.
 */
const scene: MessageScene = { botId: id, name: 'Rosa', retry: vi.fn(), openModels: vi.fn(), openCredentials: vi.fn() }

/**
 * Takes all of a shown message and not just its content, so a test can pass what a retry needs as
 * well.
 */
function show(shown: ShownMessage) {
  return render(
    <GallerySettings>
      <RpcContext value={{ peer: exampleBrain(), state: 'ready', consumeNavigation: () => {} }}>
        <NavigationProvider>
          <MessageSceneContext value={scene}><ChatMessage {...shown} /></MessageSceneContext>
        </NavigationProvider>
      </RpcContext>
    </GallerySettings>,
  )
}

test('what a Bot did folds into one line, and each step opens by keyboard down to its whole output', async () => {
  // Two reads and one command, so that the heading has to group by kind and count.
  await show({ message: { ...reply, tools: [step(1, 'read_file', '/a'), step(2, 'read_file', '/b'), step(3, 'run_command', 'npm test', 0)] } })
  const fold = page.getByRole('button', { name: 'Read 2 files · Ran a command' })
  await expect.element(fold).toHaveAttribute('aria-expanded', 'false')
  // A closed fold leaves its steps out of the document instead of merely hiding them.
  await expect.element(page.getByText('npm test')).not.toBeInTheDocument()
  await fold.click()
  // The focus is on the fold after the click: two tabs pass the reads, the third reaches the
  // command, and Enter opens it.
  await userEvent.keyboard('{Tab}{Tab}{Tab}{Enter}')
  await expect.element(page.getByLabelText('Output')).toHaveTextContent('part-60.test.ts')
  await page.getByRole('button', { name: 'Show all output' }).click()
  const viewer = page.getByRole('dialog', { name: 'npm test' })
  // Typed in capitals while the output has small letters, so hits prove that case is ignored.
  await viewer.getByRole('searchbox').fill('PART-6')
  await expect.element(viewer.getByText('1 of 2')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(viewer).not.toBeInTheDocument()
})

test('a reply that failed can be tried again with what was asked', async () => {
  // The content is empty, so the alert has to come from the error code; the retry holds the text
  // and ids that must reach the scene unchanged.
  await show({ message: { ...reply, content: '', status: 'error', errorCode: 'network', usage: { providerFailure: { status: 502, detail: 'Bad gateway' } } }, retry: { text: 'Hello', attachmentIds: [id] } })
  await expect.element(page.getByRole('alert')).toHaveTextContent('could not be reached')
  await page.getByText('Technical details').click()
  // Status and detail of the provider's failure are joined into one line, looked for after the
  // details were opened.
  await expect.element(page.getByText('HTTP 502 · Bad gateway')).toBeVisible()
  await page.getByRole('button', { name: 'Try again' }).click()
  expect(scene.retry).toHaveBeenCalledWith('Hello', [id])
})

test('a command that takes long can go on in the background', async () => {
  // The status stands after the spread, because step sets it to done and the later one wins.
  await show({ message: { ...reply, status: 'streaming', tools: [{ ...step(1, 'run_command', 'npm start'), status: 'running' }] } })
  const promote = page.getByRole('button', { name: 'Move to the background' })
  await promote.click()
  // The test does not change the message, so the button has to go away by its own doing.
  await expect.element(promote).not.toBeInTheDocument()
})

test('a drawing is shown and a sound is played where they stand', async () => {
  const file = { kind: 'file' as const, size: 100 }
  // Swapping the last three digits, 001 for 830 and 831, gives two distinct ids of the same form.
  const drawing = { ...file, id: id.replace(/001$/, '830'), name: 'plan.svg', mimeType: 'image/svg+xml' }
  const sound = { ...file, id: id.replace(/001$/, '831'), name: 'talk.wav', mimeType: 'audio/wav' }
  await show({ message: { ...reply, attachments: [drawing, sound] } })
  await expect.element(page.getByRole('img', { name: 'plan.svg' })).toHaveAttribute('src', expect.stringMatching(/^data:image\/svg/))
  await page.getByRole('button', { name: 'Play talk.wav' }).click()
  // Exact, so that a longer label containing the file name, like that of the play button, does not
  // match.
  await expect.element(page.getByLabelText('talk.wav', { exact: true })).toHaveAttribute('src', expect.stringMatching(/^blob:/))
})

test('an answer to a question stands there as the person gave it', async () => {
  // The content is the whole sentence, while the bare answer is in usage.
  const message = { ...reply, role: 'user' as const, content: 'To your question "Which one?" the person answers: The blue one', usage: { questionAnswerText: 'The blue one' } }
  await show({ message })
  // Anchored at both ends: the full sentence contains the answer too, and a plain string would
  // accept it.
  await expect.element(page.getByRole('article', { name: 'You' })).toHaveTextContent(/^The blue one$/)
})

test('what nobody wrote is not shown as the person\'s words', async () => {
  // The role below stays user, so this mark alone sets the message apart from the person's own.
  const usage = { systemEvent: true, trigger: 'background_finished', backgroundCommandIds: [id], backgroundBotId: id }
  await show({ message: { ...reply, role: 'user', content: 'The background command ended with the exit code 0.', usage } })
  await page.getByText('A background command ended').click()
  await expect.element(page.getByText('with the exit code 0')).toBeVisible()
  // An own message would be an article, as in the test above.
  await expect.element(page.getByRole('article')).not.toBeInTheDocument()
})
