/*
 * Plays the recovery of a failed reply in the browser against a brain with handlers set by the
 * test. It opens the dialog from the message, picks another model and goes on, then checks what
 * was sent to change the Bot and to retry the run.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'

import type { Message } from '#contract/chat/message.ts'
import type { ModelInfo } from '#contract/providers/model.ts'

import { showApp, vesk } from '../../app/testApp.tsx'

const at = '2026-03-04T08:15:00.000Z'
/**
 * The code 'quota_exhausted' makes the button say "Change the model", and the run id is needed for
 * the button to appear at all.
 */
const failed: Message = {
  id: crypto.randomUUID(), conversationId: vesk.id, role: 'assistant', content: 'Half', status: 'error', errorCode: 'quota_exhausted',
  runId: crypto.randomUUID(), usage: null, createdAt: at, updatedAt: at,
}
/**
 * Without reasoning, which fits the thinking level 'off' expected at the end.
 */
const model = (id: string): ModelInfo => ({
  provider: 'mine', id, name: id, contextWindow: 100_000, input: ['text'], reasoning: false, cost: { input: 1, output: 2, cacheRead: null, cacheWrite: null },
})

test('a reply that failed goes on with another model, which its Bot keeps', async () => {
  const changed = vi.fn<(patch: object) => void>()
  const retried = vi.fn<(request: object) => void>()
  await showApp({}, (brain) => {
    brain.handle('chat.history', () => [failed])
    brain.handle('models.list', () => [model('model'), model('better')])
    brain.handle('providers.list', () => [])
    // 'ready' is what lets the dialog enable its "Go on" button.
    brain.handle('chat.recovery', () => ({ run: { status: 'error' }, session: { state: 'available', entryCount: 4 }, continuation: 'ready' }))
    // The Bot's id is taken off, so that only the changed fields are compared.
    brain.handle('bots.update', ({ botId: _botId, ...patch }) => {
      changed(patch)
      return vesk
    })
    brain.handle('runs.retry', (request) => {
      retried(request)
      return { runId: crypto.randomUUID() }
    })
  })
  await page.getByRole('button', { name: 'Change the model' }).click()
  const dialog = page.getByRole('dialog', { name: 'Go on with this reply' })
  await expect.element(dialog.getByText('This reply can go on.')).toBeVisible()
  await dialog.getByRole('combobox', { name: 'Model' }).click()
  await page.getByRole('option', { name: 'better' }).click()
  await dialog.getByRole('button', { name: 'Go on', exact: true }).click()
  await expect.element(dialog).not.toBeInTheDocument()
  // Exactly one update, and without a thinking level, because `saveBotModel` sends only what
  // differs from the Bot.
  expect(changed.mock.calls).toEqual([[{ modelProvider: 'mine', modelId: 'better' }]])
  expect(retried.mock.lastCall?.[0]).toMatchObject({ failedRunId: failed.runId, model: { provider: 'mine', id: 'better' }, thinkingLevel: 'off' })
})
