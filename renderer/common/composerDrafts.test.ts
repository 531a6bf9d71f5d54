/*
 * Follows a message through ComposerDrafts as it goes out, fails to arrive and comes back: take
 * empties the draft, giveBack restores it, and settle removes what has arrived after all. Each
 * test builds its own store, so nothing carries over from one to the next.
 */
import { expect, test } from 'vitest'

import type { Message } from '#contract/chat/message.ts'

import { ComposerDrafts } from './composerDrafts.ts'

test('a text that came back is sent again under its id, and under another one when it was changed', () => {
  const drafts = new ComposerDrafts()
  drafts.write('a', { text: 'Hello' })
  const first = drafts.take('a')
  expect(drafts.read('a').text).toBe('')
  drafts.giveBack('a', first)
  const second = drafts.take('a')
  expect(second).toEqual(first)
  // The second take forgot what had come back, so it has to be returned again before a changed
  // text can be compared with it.
  drafts.giveBack('a', second)
  drafts.write('a', { text: 'Hello!' })
  expect(drafts.take('a').id).not.toBe(first.id)
})

test('what arrived after all leaves the composer, and what was written meanwhile stays', () => {
  const drafts = new ComposerDrafts()
  drafts.write('a', { text: 'Hello' })
  const sent = drafts.take('a')
  drafts.write('a', { text: 'And then' })
  drafts.giveBack('a', sent)
  expect(drafts.read('a').text).toBe('Hello\nAnd then')
  // An id that never came back changes nothing; the next call cuts the line "Hello" out of the
  // draft.
  drafts.settle('a', [{ id: 'other' }])
  drafts.settle('a', [sent])
  expect(drafts.read('a').text).toBe('And then')
})

test('several texts come back in their order, and each leaves when it has arrived', () => {
  const drafts = new ComposerDrafts()
  const [one, two, three] = ['One', 'Two', 'Three'].map((text) => {
    drafts.write('a', { text })
    return drafts.take('a')
  })
  drafts.write('a', { text: 'Four' })
  // Each return lifts the earlier ones off the draft and puts them back in front: with One above
  // Four, Two lands between them.
  for (const each of [one, two, three]) if (each) drafts.giveBack('a', each)
  expect(drafts.read('a').text).toBe('One\nTwo\nThree\nFour')
  if (two) drafts.settle('a', [two])
  expect(drafts.read('a').text).toBe('One\nThree\nFour')
  if (one && three) drafts.settle('a', [one, three])
  expect(drafts.read('a').text).toBe('Four')
})

test('a text is added below a draft, and takes the place of an empty one', () => {
  const drafts = new ComposerDrafts()
  // Blanks alone count as empty, so One replaces them, while Two goes below a blank line.
  drafts.write('a', { text: '  ' })
  drafts.fill('a', 'One')
  drafts.fill('a', 'Two')
  expect(drafts.read('a').text).toBe('One\n\nTwo')
})

test('a draft leaves nothing behind where it was', () => {
  const drafts = new ComposerDrafts()
  const replyTo: Message = {
    id: 'message', conversationId: 'topic', role: 'user', content: 'Hi', status: 'done', runId: null, errorCode: null, usage: null, createdAt: '', updatedAt: '',
  }
  drafts.write('a', { text: 'Hello', replyTo })
  drafts.move('a', 'b')
  // toMatchObject tolerates the lists that the moved draft also has, such as an empty `picks`.
  expect([drafts.read('a').replyTo, drafts.read('b')]).toMatchObject([undefined, { text: 'Hello', replyTo }])
})

test('what came back is known again where the draft goes on', () => {
  const drafts = new ComposerDrafts()
  drafts.write('new', { text: 'Hello' })
  const sent = drafts.take('new')
  drafts.giveBack('new', sent)
  drafts.move('new', 'topic')
  // move takes the returned messages along; otherwise this take would make a new id.
  expect(drafts.take('topic').id).toBe(sent.id)
  drafts.giveBack('topic', sent)
  drafts.settle('topic', [sent])
  expect(drafts.read('topic').text).toBe('')
})
