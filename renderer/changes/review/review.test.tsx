/*
 * Runs the review area around a diff view in a browser, against the example backend and a mocked
 * send. The open helper mounts the pane and returns the means to act on it: "now" for the
 * backend's data, "change" to announce it, "show" to close, reopen or switch the scope. The tests
 * cover keeping a comment, following a finding until it is gone, and hiding what was said when
 * there is no scope.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import type { ReviewScope } from '#contract/changes/review.ts'

import { RpcContext } from '../../base/rpc.ts'
import { GallerySettings } from '../../gallery/GallerySettings.tsx'
import { DiffView } from '../diff/DiffView.tsx'
import { fromTurnFile } from '../source/fileRow.ts'
import { DraftComments, DraftCommentsContext } from './comments.ts'
import { exampleFile, exampleFinding, exampleReviews, exampleTarget, exampleVersions } from './exampleReviews.ts'
import { FileNotes } from './FileNotes.tsx'
import { ReviewArea } from './ReviewArea.tsx'

async function open(findings: Parameters<typeof exampleReviews>[0] = []) {
  // Has to be set before rendering, as the tests find buttons by their English names.
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en' }))
  const example = exampleReviews(findings)
  const send = vi.fn<(text: string) => Promise<boolean>>().mockResolvedValue(true)
  // Made outside the pane, so the comments outlive its unmounting, as they do with the context's
  // default store.
  const drafts = new DraftComments()
  const { rerender } = await render(<Pane isOpen scope="turn" />)
  function Pane({ isOpen, scope }: { isOpen: boolean; scope?: ReviewScope | undefined }) {
    return (
      <GallerySettings>
        <RpcContext value={{ peer: example.peer, state: 'ready', consumeNavigation: () => {} }}>
          <DraftCommentsContext value={drafts}>
            {isOpen && (
              <ReviewArea target={exampleTarget} scope={scope} files={[{ display: exampleFile.displayPath, generated: false }]} botName="Rosa" running={false} send={send}>
                <FileNotes file={{ key: exampleFile.path, display: exampleFile.displayPath }}>
                  <DiffView file={fromTurnFile(exampleFile)} versions={exampleVersions} index={0} total={1} step={() => {}} />
                </FileNotes>
              </ReviewArea>
            )}
          </DraftCommentsContext>
        </RpcContext>
      </GallerySettings>
    )
  }
  // Change "now" before calling this: the event carries no lines or findings, and the pane gets
  // them by asking the backend.
  const change = (): void => example.brain.emit('changes.changed', { runId: exampleVersions.runId, conversationKey: exampleTarget.conversationKey, reason: 'turn' })
  return { ...example, send, change, show: (isOpen: boolean, scope?: ReviewScope) => rerender(<Pane isOpen={isOpen} scope={scope} />) }
}

test('a comment is kept to the letter while a Bot rewrites the file, its line goes and the pane closes', async () => {
  const { now, change, show, send } = await open()
  await page.getByRole('button', { name: 'Comment on line 3' }).click()
  const field = page.getByRole('textbox', { name: 'Comment' })
  await expect.element(field).toHaveFocus()
  // Stops in mid-word so that the redraw falls into the typing. The next keys follow without
  // another click, so they reach the field just when it has kept the focus.
  await userEvent.keyboard('Why j')
  now.lines = [...now.lines, '+const more = 1']
  change()
  await expect.element(page.getByText('const more = 1')).toBeVisible()
  await expect.element(field).toHaveFocus()
  await userEvent.keyboard('k?')
  now.lines = [' import', '+one']
  change()
  await expect.element(page.getByText('const more = 1')).not.toBeInTheDocument()
  await expect.element(field).toHaveValue('Why jk?')
  await show(false)
  await show(true, 'turn')
  await expect.element(field).toHaveValue('Why jk?')
  await page.getByRole('button', { name: 'Add comment' }).first().click()
  await page.getByRole('button', { name: 'Comment on line 1' }).click()
  await userEvent.keyboard('Later')
  // One send reports false, and the second click then shows that the comment was kept for another
  // try.
  send.mockResolvedValueOnce(false)
  await page.getByRole('button', { name: 'Send to Rosa' }).click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  await page.getByRole('button', { name: 'Send to Rosa' }).click()
  await expect.element(page.getByText('Rosa has your comments')).toBeVisible()
  expect(send.mock.lastCall?.[0]).toContain('1. `src/session.ts` Line 3: Why jk?')
  await expect.element(field).toHaveValue('Later')
  await expect.element(page.getByRole('button', { name: 'Send to Rosa' })).not.toBeInTheDocument()
})

test('a finding stands at its line, is sent to its author once, and goes with the next review', async () => {
  const { now, change, send } = await open([exampleFinding(1, 3, 'Divides by zero'), exampleFinding(2, 90, 'Far away', { severity: 'security' })])
  const finding = page.getByRole('note').filter({ hasText: 'Divides by zero' })
  await expect.element(finding).toBeVisible()
  // Being inside a list item shows that the card stands among the lines of the diff and not above
  // them.
  expect(finding.element().closest('[role=listitem]')).not.toBeNull()
  await expect.element(page.getByRole('region', { name: 'src/session.ts' }).getByText('Line 90')).toBeVisible()
  await finding.getByRole('button', { name: 'Fix' }).click()
  await expect.element(finding).not.toBeInTheDocument()
  expect(send.mock.lastCall?.[0]).toContain('Line 3 (Bug): Divides by zero')
  // Just the finding that was sent has changed its state at the backend; the other stays open.
  expect(now.findings.map(({ state }) => state)).toEqual(['sent', 'open'])
  now.findings = []
  change()
  await expect.element(page.getByText('Critic found nothing')).toBeVisible()
  await expect.element(page.getByRole('note')).not.toBeInTheDocument()
})

test('what was said about changes is not in the way of what is committed', async () => {
  const { show } = await open([exampleFinding(1, 3, 'Divides by zero')])
  const finding = page.getByRole('note').filter({ hasText: 'Divides by zero' })
  await expect.element(finding).toBeVisible()
  await show(true)
  await expect.element(finding).not.toBeInTheDocument()
  await expect.element(page.getByRole('button', { name: /Fix|Comment/ })).not.toBeInTheDocument()
  // The diff itself must still be there, or the missing cards and buttons would prove nothing.
  await expect.element(page.getByRole('region', { name: 'src/session.ts' })).toBeVisible()
  await show(true, 'turn')
  await expect.element(finding).toBeVisible()
})
