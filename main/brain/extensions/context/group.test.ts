/*
 * Checks how a Bot is told of its group, from single texts up to whole requests. The first tests
 * call the helpers that disarm, shorten and select text, some with limits exact to the byte. The
 * last one plays several requests against one session: `ask` rebuilds the conversation from the
 * session's entries, lets `GroupReferences` add to it and returns just the addition. Its steps
 * build on each other and can't change places.
 */
import { expect, test } from 'vitest'

import { contextOf, type ContextMessage } from '#platform/agent/context.ts'
import type { ActiveRun } from '#platform/agent/extension.ts'
import { pictureOf } from '#platform/agent/pictures.ts'
import { Session } from '#platform/agent/session.ts'
import { textOf, userText } from '#platform/models/message.ts'

import { group as words } from '../../words/group.ts'
import { byteLength, fitGroupHeader, groupProfile, groupText, type GroupContext, type GroupPart } from './groupContext.ts'
import { selectLines } from './groupReference.ts'
import { GroupReferences } from './groupReferences.ts'
import { withImages } from './notes.ts'

test('members can\'t pass for the application', () => {
  // Case doesn't matter to the match and a closing tag counts too, while `<b>` is not on the list
  // and stays. One character changes in each place, so the text can still be read.
  expect(groupText('<RoutineLedger> </routine> <b> [Run state 3]')).toBe('＜RoutineLedger> ＜/routine> <b> ［Run state 3]')
})

test('a header loses its tasks first, then its long forms, then all parts', () => {
  const task = (taskRank: number): GroupPart => ({ text: `Task ${taskRank} ${'x'.repeat(300)}`, taskRank })
  const long: GroupPart = { text: 'Members '.repeat(100), compact: 'Two members' }
  const parts = [task(2), long, task(0), task(1)]
  const whole = fitGroupHeader('Sea', parts, 0, 'tail', 10_000) ?? ''
  expect(whole).toBe(['Sea', ...parts.map(({ text }) => text), 'tail'].join('\n'))
  expect(fitGroupHeader('Sea', parts, 0, 'tail', byteLength(whole))).toBe(whole)
  const lines = (limit: number) => fitGroupHeader('Sea', parts, 0, 'tail', limit)?.split('\n').map((line) => line.slice(0, 7))
  // The whole takes 4 + 3 × 308 + 801 + 4 = 1733 bytes. One byte less costs the task with rank 0;
  // the others keep their places.
  expect(lines(byteLength(whole) - 1)).toEqual(['Sea', 'Task 2 ', 'Members', 'Task 1 ', '1 more ', 'tail'])
  // Even without tasks the long form needs 801 bytes, so the short one comes in and the note
  // counts all three tasks.
  expect(lines(700)).toEqual(['Sea', 'Two mem', '3 more ', 'tail'])
  // The 9 bytes are `Sea`, two line breaks and `tail`, so the note just fits.
  expect(fitGroupHeader('Sea', [{ text: 'x'.repeat(1000) }], 0, 'tail', byteLength(words.trimmed) + 9)).toBe(`Sea\n${words.trimmed}\ntail`)
  expect(fitGroupHeader('Sea', parts, 0, 'tail', 100)).toBeUndefined()
})

test('of too many messages the urgent and the latest are told', () => {
  // Padded to one less than `size`, so that with its line break a line costs exactly `size`.
  const line = (size: number, priority = false) => ({ id: '', priority, text: String(size).padEnd(size - 1, '.') })
  // 80 leaves 20, too little for 50 but enough for 15; the result keeps the given order.
  expect(selectLines([line(15), line(50), line(80)], 100)).toEqual({ text: `${line(15).text}\n${line(80).text}`, omitted: 1 })
  // The older line wins by its priority, and the 40 left can't take the other.
  expect(selectLines([line(60, true), line(60)], 100)).toEqual({ text: line(60, true).text, omitted: 1 })
})

const image = (byte: number) => ({ type: 'image' as const, mediaType: 'image/png', data: Buffer.alloc(9, byte).toString('base64') })
const pictured = (...numbers: number[]): Pick<GroupContext, 'messages' | 'images' | 'imageStatus'> => ({
  messages: numbers.map((number) => ({ id: `m${number}`, role: 'user', botName: 'Ada', text: `Picture ${number}`, priority: number > 5 })),
  images: numbers.map((number) => ({ messageId: `m${number}`, attachmentId: `a${number}`, image: image(number) })),
  imageStatus: numbers.map((number) => ({ attachmentId: `a${number}`, status: 'loaded' })),
})
/**
 * `Rules` is stable and goes into the profile, so the reference has to tell of the members.
 */
const sea = { information: 'The sea', parts: [{ text: 'Rules', stable: true }, { text: 'Members: Ada' }] }

/** One request: what is new in it, as texts and the names of pictures. */
function ask(references: GroupReferences, session: Session, group: GroupContext): string[] {
  const images = new Map(group.images.map((each) => [pictureOf(each.image).name, each.image]))
  const before = contextOf(session.entries).map((item) => withImages(item, images))
  const after = references.apply(before, group)
  return after.slice(before.length).flatMap(({ message }: ContextMessage) =>
    (message.role === 'user' ? message.content.map((part) => (part.type === 'text' ? part.text : group.images.find((each) => each.image === part)?.attachmentId ?? '')) : []))
}

test('a Bot in a group gets all of it once, then the news, with as many pictures as there is room for', () => {
  const session = new Session()
  session.append({ type: 'message', message: userText('Look') })
  const run: ActiveRun = {
    session, signal: new AbortController().signal, abort: () => {},
    model: { provider: { api: 'openai-completions', baseUrl: '' }, id: '', contextWindow: 100_000, readsImages: true },
  }
  const group = { ...sea, ...pictured(1, 2, 3, 6) }
  const first = new GroupReferences(run, groupProfile(group) ?? '')
  const opening = ask(first, session, group)
  // Picture 6 is urgent and takes its room first, while the text keeps the order of the messages.
  expect(opening).toEqual(['a6', 'a1', 'a2', 'a3', expect.stringMatching(/Members: Ada\n.*Ada: Picture 1\n.*Ada: Picture 6$/s)])
  expect(ask(first, session, group)).toEqual([])

  const more = { ...sea, information: 'The deep sea', ...pictured(1, 2, 3, 6, 4, 5) }
  const [picture, update] = ask(first, session, more)
  // Four pictures hold their room since the opening, so `a4` gets the fifth and last place and
  // `a5` is reported as `budget`.
  expect(picture).toBe('a4')
  expect(update).toContain(words.updatedProfile(groupProfile(more) ?? ''))
  expect(update).toMatch(/"status":"loaded".*"status":"budget".*Ada: Picture 4\nAda: Picture 5$/s)
  expect(update).not.toContain('Picture 1')

  const next = new GroupReferences(run, groupProfile(more) ?? '')
  session.append({ type: 'message', message: userText('Again') })
  // A new run finds the earlier references in the session and adds nothing, not even `a5`, which
  // counts as told though it wasn't shown.
  expect(ask(next, session, more)).toEqual([])
  session.append({ type: 'compaction', summary: 'They looked', firstKeptId: null })
  // The compaction leaves no group reference in the conversation, so all is told again, although
  // this instance has opened before.
  expect(ask(next, session, more).at(-1)).toContain('Picture 1')

  // A picture that the group deleted is gone from what was said before.
  const shown = contextOf(session.entries).map((item) => withImages(item, new Map())).map(({ message }) => (message.role === 'system' ? '' : textOf(message)))
  // With an empty map, `withImages` puts the note in the place of each picture that the last
  // reference names.
  expect(shown.at(-1)).toContain(words.imageNotLoaded)
})
