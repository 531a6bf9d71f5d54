/*
 * Drives the image artifact calls of a store from outside, one test for each stage of an image's
 * life. Before each test a new store, an image Bot and a topic of that Bot are made, and the
 * helpers share them. A source run goes through `startRun`, `generate` and `finish` in that order,
 * because the repository accepts a capture and a first mark just while the run is running and its
 * reply is streaming. Refusals are told apart by their code, so a test fails if a call is refused
 * for another reason than the one expected.
 */
import { createHash } from 'node:crypto'

import { beforeEach, expect, test } from 'vitest'

import type { Bot } from '#contract/bots/bot.ts'
import type { Message } from '#contract/chat/message.ts'

import type { Store } from '../store.ts'
import { createBot, createGroup, createRun, createTestStore } from '../testStore.ts'
import type { ImageArtifactModel, ImageArtifactTarget } from './imageArtifact.ts'

let store: Store
let painter: Bot
let topicId: string
beforeEach((test) => {
  store = createTestStore(test)
  // The provider and model id must agree with `model` below, or `generate` would be refused at its
  // capture in every test.
  painter = createBot(store, 'Painter', { category: 'image', imageMode: 'text-to-image', modelProvider: 'paint', modelId: 'one' })
  topicId = store.topics.create({ botId: painter.id }).id
})

const model: ImageArtifactModel = { provider: 'paint', id: 'one', recipient: 'paint.example', mode: 'text-to-image' }
/**
 * The canonical path equals the `cwd` of `targetOf`, which is how a receipt finds its parent
 * folder. Device 1 and inode 2 come back as `parentDevice` and `parentInode` in the receipt test.
 */
const root = { id: 'home', role: 'primary', path: '/home/work', canonicalPath: '/home/work', device: '1', inode: '2' } as const

/** A run of the painter that is writing its reply. */
function startRun({ conversationId = topicId, ...place }: { conversationId?: string; groupId?: string; taskId?: string } = {}) {
  // The run comes first because the reply carries its id, and the reply is then tied back to the
  // run. `link` compares both directions, so a reply without the last step would not count as the
  // run's own.
  const { id: runId } = createRun(store, { botId: painter.id, conversationId, ...place })
  const reply = { conversationId, botId: painter.id, role: 'assistant', content: '', status: 'streaming', runId } as const
  const { id: messageId } = store.messages.create(reply)
  store.runs.start(runId)
  store.runs.reply(runId, messageId)
  return { runId, messageId, botId: painter.id, conversationId, ...place }
}
type Source = ReturnType<typeof startRun> & { threadId?: string }

/**
 * The source takes over what `startRun` returned, and its schema is strict: a further member in
 * that result would make each capture throw.
 */
const targetOf = (source: Source): ImageArtifactTarget => ({
  source: { ...source, language: 'en' },
  cwd: '/home/work',
  boundary: {
    boundaryVersion: 1,
    conflict: 'none',
    roots: [root],
    revision: 0,
    primaryId: 'home',
    primaryPath: '/home/work',
    readRoots: ['/home/work'],
    writeRoots: ['/home/work'],
    denyWriteRoots: [],
  },
})

/** Attaches an image to a reply and gives back its id. */
function paint(messageId: string): string {
  // The size of 9 matters later, since a receipt must give the same number of bytes. The owner is
  // the painter because a generation is accepted just with images of the source's own Bot.
  const id = crypto.randomUUID()
  const attachment = { id, kind: 'image', name: 'a.png', mimeType: 'image/png', size: 9 } as const
  store.attachments.create({ messageId, attachment, path: `bots/${painter.id}/attachments/${id}.png`, ownerBotId: painter.id })
  return id
}

/** Lets a run make images, which it has finished making when this returns. */
function generate(source: Source = startRun(), count = 1): string[] {
  // Capture has to precede the mark, and the mark has to follow both the attachments and the
  // usage, which it compares. With a count of 2 there are two attachments and an `imageCount` of
  // 2. The run is still running afterwards; tests that need it ended call `finish`.
  store.imageArtifacts.capture(targetOf(source), model)
  const images = Array.from({ length: count }, () => paint(source.messageId))
  store.messages.update(source.messageId, { usage: { imageGeneration: true, imageCount: count } })
  store.imageArtifacts.markGenerated(source.runId)
  return images
}

/**
 * The reply is set to done before its run ends. For an error just the run is told, with no update
 * of the reply here.
 */
function finish({ runId, messageId }: Source, status: 'done' | 'error' = 'done'): void {
  if (status === 'done') store.messages.update(messageId, { status })
  store.runs.finish(runId, status, status === 'done' ? 'stop' : 'error')
}

test('a capture belongs to a run that makes images, and stays as it is', () => {
  const source = startRun()
  const target = targetOf(source)
  // The first model has an id that the painter doesn't use. The second has the right id, but names
  // a model of the Bot's own that isn't the painter's, and that one decides when it is given.
  for (const wrong of [{ ...model, id: 'two' }, { ...model, botModel: { provider: 'paint', id: 'two' } }]) {
    expect(() => store.imageArtifacts.capture(target, wrong)).toThrow('image_artifact_source_invalid')
  }
  const captured = store.imageArtifacts.capture(target, model)
  // The same values in another order of members must count as the same capture, so the stored
  // record comes back instead of a conflict.
  const reordered = { cwd: target.cwd, boundary: target.boundary, source: { language: 'en' as const, ...source } }
  expect(store.imageArtifacts.capture(reordered, model)).toEqual(captured)
  // A changed recipient is refused and not written over the first capture, which the next line
  // reads back unchanged.
  expect(() => store.imageArtifacts.capture(target, { ...model, recipient: 'x' })).toThrow('image_artifact_conflict')
  expect(store.imageArtifacts.get(source.runId)).toEqual(captured)

  // Without a successful generation the record can be dropped. The capture after it is then a new
  // one, and fails because the run has ended by that time.
  store.imageArtifacts.releaseUncommitted(source.runId)
  expect(store.imageArtifacts.get(source.runId)).toBeUndefined()
  finish(source)
  expect(() => store.imageArtifacts.capture(target, model)).toThrow('image_artifact_source_invalid')
})

test('a generation succeeds once its reply tells of all its images, and only while it runs', () => {
  const source = startRun()
  const mark = () => store.imageArtifacts.markGenerated(source.runId)
  // Nothing was captured yet, so there is no record to mark.
  expect(mark).toThrow('image_artifact_generation_invalid')
  store.imageArtifacts.capture(targetOf(source), model)
  paint(source.messageId)
  // One image is attached. The first usage says nothing of a generation, the second counts 2
  // images instead of 1, and the third names another mode than the captured one.
  const wrong: Message['usage'][] = [null, { imageGeneration: true, imageCount: 2 }, { imageGeneration: true, imageMode: 'image-to-image' }]
  for (const usage of wrong) {
    store.messages.update(source.messageId, { usage })
    expect(mark).toThrow('image_artifact_generation_invalid')
  }
  // Count and mode may be left out: they then default to the number of attachments and to the mode
  // of the captured model.
  store.messages.update(source.messageId, { usage: { imageGeneration: true } })
  mark()
  const artifact = store.imageArtifacts.get(source.runId)
  expect(artifact?.generatedAt).toBeDefined()
  expect(store.messages.get(source.messageId)?.usage).toEqual({ imageGeneration: true, imageArtifactSourceRunId: source.runId })
  // Once marked, the record survives this call, and a second mark after the end of the run is
  // accepted without moving `generatedAt`.
  store.imageArtifacts.releaseUncommitted(source.runId)
  finish(source)
  mark()
  expect(store.imageArtifacts.get(source.runId)).toEqual(artifact)

  // The usage and the image are right here, but the run ended before its first mark, which is too
  // late.
  const late = startRun()
  store.imageArtifacts.capture(targetOf(late), model)
  paint(late.messageId)
  store.messages.update(late.messageId, { usage: { imageGeneration: true } })
  finish(late)
  expect(() => store.imageArtifacts.markGenerated(late.runId)).toThrow('image_artifact_generation_invalid')
})

test('a Bot uses its finished images in all of its own topics, and nobody else does', () => {
  const source = startRun()
  const images = generate(source, 2)
  const actor = { botId: painter.id, conversationId: store.topics.create({ botId: painter.id }).id }
  const ids = (as = actor, wanted?: string[]): string[] =>
    store.imageArtifacts.resolveSource(source.runId, as, wanted).attachments.map(({ metadata }) => metadata.id)
  // Another topic has to wait until the run has ended, while the run itself, passed as the actor
  // in the next line, sees its images at once.
  expect(() => ids()).toThrow('image_artifact_not_published')
  expect(ids({ ...source })).toEqual(images)

  // A run that fails after its mark still leaves usable images, because the mark and not the
  // outcome of the run tells that they were made.
  finish(source, 'error')
  expect(ids()).toEqual(images)
  // The images come in the order in which they were asked for.
  expect(ids(actor, images.toReversed())).toEqual(images.toReversed())
  const [first = ''] = images
  // An empty list, a repeated id, an unknown id and 51 ids are each refused as a whole, with no
  // partial result.
  for (const wrong of [[], [first, first], [crypto.randomUUID()], Array.from({ length: 51 }, () => crypto.randomUUID())]) {
    expect(() => ids(actor, wrong)).toThrow('image_artifact_attachments_invalid')
  }

  const other = createBot(store, 'Other')
  const group = createGroup(store, [other, painter])
  // Neither another Bot in its own topic nor the painter itself inside a group may use images from
  // the painter's own topic.
  const elsewhere = [
    { botId: other.id, conversationId: store.topics.create({ botId: other.id }).id },
    { botId: painter.id, conversationId: group.topicId, groupId: group.groupId },
  ]
  for (const as of elsewhere) expect(() => ids(as)).toThrow('image_artifact_not_visible')
  expect(() => store.imageArtifacts.resolveSource(crypto.randomUUID(), actor)).toThrow('image_artifact_missing')
  store.bots.archive(painter.id)
  expect(() => ids()).toThrow('image_artifact_source_invalid')
})

test('images of a task are seen by its members until its result has brought them to the group', () => {
  const [lead, member] = ['Lead', 'Member'].map((name) => createBot(store, name)) as [Bot, Bot]
  const { groupId, topicId: mainId } = createGroup(store, [lead, painter, member])
  const task = store.groupTasks.create({ groupId, assigneeBotId: painter.id, createdByBotId: lead.id, title: 't', instructions: 'i' })
  const threadId = task.threadConversationId
  const source: Source = { ...startRun({ conversationId: threadId, groupId, taskId: task.id }), threadId }
  const images = generate(source)
  // Without a `threadId` the actor stands in the main topic of the group, otherwise in the thread
  // of the task.
  const resolve = (as: { botId: string; runId?: string; threadId?: string }) =>
    store.imageArtifacts.resolveSource(source.runId, { ...as, groupId, conversationId: as.threadId ?? mainId }).attachments
  expect(resolve({ botId: painter.id, runId: source.runId, threadId })).toHaveLength(1)
  finish(source)
  // The two refusals differ: the lead, who created the task, is told that the images aren't
  // published yet, the other member that they aren't visible to it.
  expect(() => resolve({ botId: lead.id, threadId })).toThrow('image_artifact_not_published')
  expect(() => resolve({ botId: member.id, threadId })).toThrow('image_artifact_not_visible')

  store.groupTasks.finish(task.id, painter.id, 'done', 'Painted')
  const result = store.taskResults.publishTaskResult(task.id)
  expect(resolve({ botId: member.id }).map(({ metadata }) => metadata.id)).toEqual(images)
  // The published result is the one alias; the painter's reply in the thread isn't listed. Asking
  // again from the result's id gives nothing more.
  expect(store.imageArtifacts.deliveryAliases(source.runId).map(({ id }) => id)).toEqual([result.id])
  expect(store.imageArtifacts.deliveryAliases(source.runId, result.id)).toEqual([])
  expect(() => store.imageArtifacts.deliveryAliases(source.runId, undefined, 51)).toThrow('image_alias_limit')

  store.groups.removeMember(groupId, member.id)
  expect(() => resolve({ botId: member.id })).toThrow('image_artifact_not_visible')
})

test('a reply shows images of an earlier one, once each and no more than fit', () => {
  const source = startRun()
  const images = generate(source, 3)
  const target = startRun()
  const link = (ids?: string[]): void => store.imageArtifacts.link(source.runId, target.messageId, ids)
  const shown = (): string[] | undefined => store.messages.get(target.messageId)?.attachments?.map(({ id }) => id)
  expect(link).toThrow('image_artifact_not_published')
  finish(source)
  link(images.slice(0, 1))
  link(images.slice(0, 1))
  expect(shown()).toEqual(images.slice(0, 1))
  // With the image linked above, 48 more make 49. Linking all three would add the two that are
  // missing and reach 51, so the call is refused and adds neither.
  for (let count = 0; count < 48; count++) paint(target.messageId)
  expect(() => link()).toThrow('image_link_limit')
  expect(shown()).toHaveLength(49)
  finish(target)
  expect(() => link(images.slice(1, 2))).toThrow('image_link_operation_invalid')
})

test('one operation saves images at a time, and a claim ends with its run', () => {
  const source = startRun()
  generate(source)
  const [first, second] = [startRun(), startRun()]
  const claim = ({ runId }: Source): boolean => store.imageArtifacts.tryClaim(source.runId, runId)
  // The second call is false although the same run asks: a claim isn't renewed while its holder is
  // unfinished.
  expect([claim(first), claim(first), claim(second)]).toEqual([true, false, false])
  // Only the holder can release, so this changes nothing and the next claim still fails.
  store.imageArtifacts.release(source.runId, second.runId)
  expect(claim(second)).toBe(false)
  // Recovery ends the runs that were under way. The second can't claim any more, and the claim of
  // the first no longer stands in the way of a new run.
  store.runs.recover()
  expect(() => claim(second)).toThrow('image_save_operation_invalid')
  expect(claim(startRun())).toBe(true)
})

test('a receipt stands for the one file that an image may be saved as', () => {
  const source = startRun()
  const [image = ''] = generate(source)
  // The hashed text is written out by hand, so a change in its form, which would rename the saved
  // files, shows up here.
  const identityKey = createHash('sha256').update(`["${source.runId}","${image}"]`).digest('hex')
  const path = `/home/work/veskbot-image-${identityKey}.png`
  const keyOf = (savedAt: string, botId = painter.id): string => JSON.stringify([botId, source.runId, image, savedAt])
  const key = keyOf(path)
  const { imageArtifacts } = store
  expect(imageArtifacts.receiptIdentity(key)).toEqual({ sourceRunId: source.runId, attachmentId: image, path, identityKey, parent: root })
  // Another extension, another folder and another file name: the path must match exactly.
  for (const wrong of [path.replace('.png', '.jpg'), path.replace('/work', ''), '/home/work/a.png']) {
    expect(() => imageArtifacts.receiptGet(keyOf(wrong))).toThrow('image_receipt_path_invalid')
  }
  expect(() => imageArtifacts.receiptGet(keyOf(path, crypto.randomUUID()))).toThrow('image_receipt_source_invalid')
  expect(() => imageArtifacts.receiptGet('{')).toThrow('Invalid image receipt key')

  const receipt = { path, identityKey, sha256: 'a'.repeat(64), bytes: 9, device: '1', inode: '7', parentDevice: '1', parentInode: '2' }
  // Each case spoils one value: 8 bytes against the attachment's 9, inode 3 against the folder's
  // 2, and a path other than the key's.
  for (const wrong of [{ bytes: 8 }, { parentInode: '3' }, { path: '/x' }]) {
    expect(() => imageArtifacts.receiptPut(key, { ...receipt, ...wrong })).toThrow('image_receipt_invalid')
  }
  expect(imageArtifacts.receiptGet(key)).toBeUndefined()
  imageArtifacts.receiptPut(key, receipt)
  // The same receipt may be put twice, while another digest under the same key is a conflict and
  // leaves the first in place.
  imageArtifacts.receiptPut(key, receipt)
  expect(() => imageArtifacts.receiptPut(key, { ...receipt, sha256: 'b'.repeat(64) })).toThrow('image_receipt_conflict')
  expect(imageArtifacts.receiptGet(key)).toEqual(receipt)
})
