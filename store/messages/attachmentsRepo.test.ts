/*
 * Tests attachments with real rows and real files in the data folder of a test store. Each test
 * starts with one Bot and an own topic of that Bot; `addMessage` and `attach` fill it. The tests
 * follow an attachment from the check of its path and owner, through links that show it on other
 * messages, to the removal of messages and topics, where its files may go only once no remaining
 * message shows it.
 */
import { existsSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

import { beforeEach, expect, test } from 'vitest'

import type { Bot } from '#contract/bots/bot.ts'

import type { Store } from '../store.ts'
import { createBot, createGroup, createTestStore } from '../testStore.ts'
import { isStoredAttachmentPath, resolveAttachmentPath, storedAttachmentPath } from './attachmentPath.ts'

let store: Store
let bot: Bot
let topic: string
beforeEach((test) => {
  store = createTestStore(test)
  bot = createBot(store)
  topic = store.topics.create({ botId: bot.id }).id
})

/**
 * In the Bot's own topic the message is the person's, in any other it is a reply by the Bot.
 * `link` needs two replies of one speaker in one group, while `linkRetry` needs two messages of
 * the same role.
 */
const addMessage = (conversationId = topic): string => {
  const role = conversationId === topic ? 'user' : 'assistant'
  const botId = role === 'user' ? undefined : bot.id
  return store.messages.create({ conversationId, role, botId, content: 'x', status: 'done' }).id
}

/** Attaches a file that lies on the disk, and gives back its id and where it lies. */
function attach(messageId: string, { path, kind = 'file' }: { path?: string; kind?: 'file' | 'image' } = {}): { id: string; file: string } {
  // The file is written before the row is created, so a refusal in `create` comes from the path or
  // the owner and not from a missing file.
  const id = crypto.randomUUID()
  const stored = path ?? `bots/${bot.id}/attachments/${id}.txt`
  const file = join(store.dataFolder, stored)
  mkdirSync(join(file, '..'), { recursive: true })
  writeFileSync(file, 'content')
  const attachment = { id, kind, name: 'a.txt', mimeType: 'text/plain', size: 7 }
  store.attachments.create({ messageId, attachment, path: stored, ownerBotId: bot.id })
  return { id, file }
}
const shown = (messageId: string): string[] => store.messages.get(messageId)?.attachments?.map(({ id }) => id) ?? []

test('only paths in a Bot\'s own folder have the stored form', () => {
  for (const path of ['bots/../attachments/a', 'bots/b/attachments/..', 'bots/b/attachments/a/b', 'bots/b\\c/attachments/a', '/bots/b/attachments/a', 'bots/b/files/a', 'bots/b/attachments/']) {
    expect(isStoredAttachmentPath(path), path).toBe(false)
  }
  // A name may begin with two dots; only a whole segment of "." or ".." is refused.
  const path = 'bots/b/attachments/..a.txt'
  expect([isStoredAttachmentPath(path), isStoredAttachmentPath(path, 'b'), isStoredAttachmentPath(path, 'c')]).toEqual([true, true, false])
  expect(storedAttachmentPath('/data', resolveAttachmentPath('/data', path))).toBe(path)
  // Relative to /data this file is "../other/a", which does not have the stored form.
  expect(() => storedAttachmentPath('/data', '/other/a')).toThrow('Invalid attachment path')
})

test('an attachment belongs to the topic\'s Bot and lies in its folder', () => {
  const messageId = addMessage()
  const { id } = attach(messageId)
  expect(store.attachments.get(id)).toMatchObject({ messageId, botId: bot.id, metadata: { name: 'a.txt', truncated: false } })
  const other = createBot(store, 'Bob')
  // The owner passed is still the first Bot, so a path in the other Bot's folder does not match
  // it.
  expect(() => attach(messageId, { path: `bots/${other.id}/attachments/a.txt` })).toThrow('Invalid attachment path')
  const { topicId } = createGroup(store, [other])
  // The group has only the other Bot as a member, and the owner is checked before the path.
  expect(() => attach(store.messages.create({ conversationId: topicId, role: 'user', content: '', status: 'done' }).id)).toThrow('Invalid attachment owner')
})

test('linked attachments show after the message\'s own, up to 50', () => {
  const { topicId } = createGroup(store, [bot])
  const [source, target] = [addMessage(topicId), addMessage(topicId)]
  // The linked attachment is created before the target's own, so the order checked below cannot
  // come from the order of creation.
  const linked = attach(source).id
  const own = attach(target).id
  store.attachments.link(source, target)
  // Linking again adds nothing, because what the target already shows is left out.
  store.attachments.link(source, target)
  expect(shown(target)).toEqual([own, linked])
  // The target shows two by now, and the 48 added here make 50. The source then gets one more, and
  // linking it would make 51. The count is checked before any link is written, so the target still
  // shows 50 afterwards.
  for (let count = 2; count < 50; count++) attach(target)
  attach(source)
  expect(() => store.attachments.link(source, target)).toThrow('Too many attachments')
  expect(shown(target)).toHaveLength(50)
  expect(() => store.attachments.link(source, addMessage())).toThrow('Invalid attachment link')
  expect(() => store.attachments.linkRetry(source, addMessage())).toThrow('Invalid retry attachment link')
})

test('a topic has the images that its messages own or show', () => {
  const source = addMessage()
  attach(source)
  expect(store.topics.hasImages(topic)).toBe(false)
  attach(source, { kind: 'image' })
  const other = store.topics.create({ botId: bot.id }).id
  expect([topic, other].map((id) => store.topics.hasImages(id))).toEqual([true, false])
  // The other topic owns no image and has one only through this link.
  store.attachments.linkRetry(source, store.messages.create({ conversationId: other, role: 'user', content: 'x', status: 'done' }).id)
  expect(store.topics.hasImages(other)).toBe(true)
})

test('an attachment that could not be read again is refused', () => {
  const messageId = addMessage()
  // The path is valid and the owner falls back to the topic's Bot, so the name alone is the cause.
  // It is refused before the insert, and no row is left behind.
  const attachment = { id: crypto.randomUUID(), kind: 'file', name: 'a/b', mimeType: 'text/plain', size: 1 } as const
  expect(() => store.attachments.create({ messageId, attachment, path: `bots/${bot.id}/attachments/a` })).toThrow('Invalid attachment name')
  expect(shown(messageId)).toEqual([])
})

test('a removed message leaves its attachments to the one that shows them, else their files go', () => {
  const [first, retry] = [addMessage(), addMessage()]
  const { id, file } = attach(first)
  // No row names this page image. It is found by its name, which is the attachment's id with
  // ".page-1.png".
  const page = file.replace('.txt', '.page-1.png')
  writeFileSync(page, '')
  store.attachments.linkRetry(first, retry)
  store.messages.remove(first)
  expect([shown(retry), existsSync(file)]).toEqual([[id], true])
  // The first removal handed the attachment over to the retry. Now no other message shows it, so
  // its files may go.
  store.messages.remove(retry)
  // The loop does its work in its condition and runs until no removed file is left to delete.
  while (store.removedFiles.deleteNext());
  expect([existsSync(file), existsSync(page), store.attachments.get(id)]).toEqual([false, false, undefined])
})

test('a deleted topic takes only the files that no other topic shows', () => {
  const [first, second] = [addMessage(), addMessage()]
  const [shared, own] = [attach(first), attach(first)]
  store.attachments.linkRetry(first, second)
  const other = store.topics.create({ botId: bot.id }).id
  const retry = store.messages.create({ conversationId: other, role: 'user', content: 'x', status: 'done' }).id
  // The source here only shows the attachments and does not own them; links are passed on all the
  // same.
  store.attachments.linkRetry(second, retry)
  // Leaves the other topic with the shared attachment alone. The second message still shows the
  // other one, but it is deleted with the topic and so cannot keep the file.
  store.database.run('DELETE FROM message_attachment_links WHERE message_id = ? AND attachment_id = ?', retry, own.id)
  expect(store.topics.remove(topic)).toBe(true)
  expect([shown(retry), existsSync(shared.file), existsSync(own.file)]).toEqual([[shared.id], true, false])
})

test('files stay when the removal is undone', () => {
  const messageId = addMessage()
  const { file } = attach(messageId)
  // The error comes after the removal but inside the transaction. The rows are rolled back, and
  // the files, which are deleted only after a commit, are never touched.
  const removal = (): never =>
    store.database.transaction(() => {
      store.messages.remove(messageId)
      throw new Error('failed later')
    })
  expect(removal).toThrow('failed later')
  expect([existsSync(file), shown(messageId).length]).toEqual([true, 1])
})

test('a removal never follows a symbolic link out of the Bot\'s folder', () => {
  const messageId = addMessage()
  const id = crypto.randomUUID()
  const outside = join(store.dataFolder, 'outside.txt')
  const folder = join(store.dataFolder, 'bots', bot.id, 'attachments')
  mkdirSync(folder, { recursive: true })
  writeFileSync(outside, '')
  // The link lies in the right folder and its name is the attachment's id, so the path passes
  // every check on its text. Only `lstatSync`, which does not follow links, shows that it is no
  // regular file.
  symlinkSync(outside, join(folder, id))
  const attachment = { id, kind: 'file', name: 'a', mimeType: 'text/plain', size: 1 } as const
  store.attachments.create({ messageId, attachment, path: `bots/${bot.id}/attachments/${id}` })
  // Creating the row checks only the form of the path. The refusal comes on removal, before the
  // message is deleted, so the message and the file outside both stay.
  expect(() => store.messages.remove(messageId)).toThrow('Invalid attachment path')
  expect([existsSync(outside), shown(messageId)]).toEqual([true, [id]])
})
