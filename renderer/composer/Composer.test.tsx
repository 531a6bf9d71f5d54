/*
 * Mounts the whole composer with a real draft store and a fixed conversation, then types, pastes
 * and drops as a person would. `write` is the common start: it hands back the field, the store,
 * the `onSend` mock and a way to change props in the middle of a test. The tests follow the order
 * in which a key is offered to the menus, the suggestion, the history and finally to sending, and
 * what happens to a draft that can't be sent yet.
 */
import '../kit/base.css'

import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import type { Message } from '#contract/chat/message.ts'

import { NavigationProvider } from '../base/NavigationProvider.tsx'
import { ComposerDrafts, DraftsContext } from '../common/composerDrafts.ts'
import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { Composer, type ComposerProps } from './Composer.tsx'

afterEach(() => localStorage.clear())

const conversationId = crypto.randomUUID()
const said = (content: string, usage: Message['usage'] = null): Message => ({
  id: crypto.randomUUID(), conversationId, role: 'user', content, status: 'done', runId: null, errorCode: null, usage,
  createdAt: '2026-03-04T08:00:00.000Z', updatedAt: '2026-03-04T08:00:00.000Z',
})

/**
 * `change` lays its props over those first given, not over an earlier change: whatever a later
 * call leaves out falls back to the start.
 */
async function write(props: Partial<ComposerProps> = {}, messages: readonly Message[] = []) {
  localStorage.setItem('veskbot.appearance', JSON.stringify({ language: 'en' }))
  const drafts = new ComposerDrafts()
  const onSend = vi.fn<ComposerProps['onSend']>()
  // Never tells of a change, so the messages stay as given for the whole test.
  const conversation = { getSnapshot: () => ({ messages, conversationId }), subscribe: () => () => {} }
  const composer = (changes: Partial<ComposerProps> = {}) => (
    <GallerySettings>
      <NavigationProvider>
        <DraftsContext value={drafts}>
          <main>
            <Composer
              name="Vesk" draftKey="key" conversation={conversation} acceptsImages running={false} ready onSend={onSend} onStop={() => {}}
              {...props} {...changes}
            />
          </main>
        </DraftsContext>
      </NavigationProvider>
    </GallerySettings>
  )
  const { rerender } = await render(composer())
  const field = page.getByRole('textbox')
  return { drafts, onSend, field, input: field.element() as HTMLTextAreaElement, change: (changes: Partial<ComposerProps>) => rerender(composer(changes)) }
}

const drop = (target: Element, type: 'drop' | 'paste', files: readonly File[]): void => {
  const data = new DataTransfer()
  for (const file of files) data.items.add(file)
  // The events must bubble to reach handlers above the target, and be cancelable for
  // `preventDefault` to have an effect.
  const options = { bubbles: true, cancelable: true }
  target.dispatchEvent(type === 'drop' ? new DragEvent(type, { ...options, dataTransfer: data }) : new ClipboardEvent(type, { ...options, clipboardData: data }))
}

test('Enter sends, but never while an input method composes', async () => {
  const { field, input, onSend } = await write()
  await field.fill('ni hao')
  const press = (init: KeyboardEventInit): boolean => input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true, ...init }))
  // Enter must not send when it is flagged as composing, when it carries only the key code 229, or
  // when Shift is held.
  press({ isComposing: true })
  press({ keyCode: 229 })
  press({ shiftKey: true })
  expect(onSend).not.toHaveBeenCalled()
  press({})
  expect(onSend).toHaveBeenCalledOnce()
})

test('Up brings back what was written before, and Down what was begun', async () => {
  const { field, input } = await write({}, [said('One'), said('Each morning', { trigger: { kind: 'routine' } }), said('Two\nlines')])
  await field.fill('Begun\nhere')
  await userEvent.keyboard('{ArrowUp}')
  expect(input.value).toBe('Begun\nhere')
  // The first Up only moved the caret from the second line to the first. These two go back through
  // 'Two\nlines' to 'One', so the message a routine triggered is passed over.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}')
  expect(input.value).toBe('One')
  await userEvent.keyboard('{ArrowDown}')
  // The caret stands at the end: 3 letters, a line break and 5 letters make 9.
  expect([input.value, input.selectionStart]).toEqual(['Two\nlines', 9])
  await userEvent.keyboard('{ArrowDown}')
  expect(input.value).toBe('Begun\nhere')
})

test('a long line that fills several is left before anything is brought back', async () => {
  const { field, input } = await write({}, [said('One')])
  // 2,000 characters without a line break, so the rows come from wrapping alone and can't be found
  // by looking for '\n'.
  const long = 'word '.repeat(400)
  await field.fill(long)
  await userEvent.keyboard('{ArrowUp}')
  expect(input.value).toBe(long)
  input.setSelectionRange(0, 0)
  await userEvent.keyboard('{ArrowUp}')
  expect(input.value).toBe('One')
})

test('files are taken from the clipboard and from anywhere on the screen, and the others are named with the reason', async () => {
  const { drafts, field, input } = await write({ acceptsImages: false })
  drop(input, 'paste', [new File(['a'], 'one.txt'), new File(['a'], 'photo.png'), new File(['a'], 'backup.zip')])
  await expect.element(page.getByRole('alert')).toHaveTextContent(/photo\.png.*can’t look at images.*backup\.zip.*isn’t supported/)
  // Dropped on `main`, outside the composer's box. With one.txt already kept, five more make six,
  // so the last is refused and its notice replaces the earlier one.
  drop(field.element().closest('main')!, 'drop', ['two', 'three', 'four', 'five', 'six'].map((name) => new File([name], `${name}.md`)))
  await expect.element(page.getByRole('alert')).toHaveTextContent(/^six\.md was not added\. A message can have up to 5 files/)
  expect(drafts.read('key').files.map(({ input: { name } }) => name)).toEqual(['one.txt', 'two.md', 'three.md', 'four.md', 'five.md'])
  // Files are kept as base64, which `atob` turns back into the text.
  expect(atob(drafts.read('key').files[1]!.input.data)).toBe('two')
})

test('what was sent too early goes out by itself, unless the person writes on', async () => {
  const { field, onSend, change } = await write({ ready: false })
  // The mock is not reset between the rounds, so the second 1 means nothing more was sent: typing
  // ', wait' after Enter withdrew the waiting.
  for (const [text, times] of [['Hello{Enter}', 1], [' again{Enter}, wait', 1]] as const) {
    await change({ ready: false })
    await field.click()
    await userEvent.keyboard(text)
    await change({ ready: true })
    expect(onSend).toHaveBeenCalledTimes(times)
  }
})

test('what is put into the field after that waits for the person', async () => {
  const { drafts, field, onSend, change } = await write({ ready: false })
  onSend.mockImplementation(() => void drafts.take('key'))
  await field.click()
  await userEvent.keyboard('Hello{Enter}')
  await change({ ready: true })
  await change({ ready: false })
  // Goes straight to the store, past `edit`, so nothing here withdraws the waiting. It must have
  // ended when 'Hello' went out, or this text would follow by itself.
  drafts.write('key', { text: 'Suggested' })
  await change({ ready: true })
  expect(onSend).toHaveBeenCalledTimes(1)
})

test('Tab takes what could be said next, and typing or Escape drops it until there is something new', async () => {
  const { field, input, change } = await write({ nextReply: { id: 'one', key: 'nextReply.continue' } })
  const offer = page.getByRole('button', { name: 'Use “Go on with the plan”' })
  await expect.element(offer).toBeVisible()
  await field.click()
  await userEvent.keyboard('{Tab}')
  // Tab is used up by the suggestion: the focus stays in the field, with the caret behind all 19
  // characters.
  expect([input.value, input.selectionStart, document.activeElement]).toEqual(['Go on with the plan', 19, input])
  await field.clear()
  await expect.element(offer).not.toBeInTheDocument()
  // The text is the same as before; the new id alone makes it a new offer.
  await change({ nextReply: { id: 'two', key: 'nextReply.continue' } })
  await expect.element(offer).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(offer).not.toBeInTheDocument()
  // A new id is not enough while a reply is running, since the composer then passes no suggestion
  // on.
  await change({ nextReply: { id: 'three', key: 'nextReply.continue' }, running: true })
  await expect.element(offer).not.toBeInTheDocument()
})
