/*
 * Checks the preview store against a pair of connected peers whose answers the tests release by
 * hand. That control lets them see how many reads run at once, which entries are kept after
 * leaving sight, and what an attachment event causes.
 */
import { expect, test, vi } from 'vitest'

import type { Attachment, ThumbnailContent } from '#contract/attachments/attachment.ts'
import { Events } from '#contract/events.ts'
import { Methods } from '#contract/methods.ts'

import { connectedPeers } from '../../common/testPeers.ts'
import { imageKey, ImagePreviews } from './imagePreviews.ts'

const messageId = crypto.randomUUID()
const picture = (): Attachment => ({ id: crypto.randomUUID(), kind: 'image', name: 'a.png', mimeType: 'image/png', size: 4 })

/**
 * The handler leaves each read pending and queues its resolver; answer releases the oldest one. A
 * test thus decides how far the reads get.
 */
function previews() {
  const [peer, brain] = connectedPeers(Methods, Events)
  const answers: ((content: ThumbnailContent) => void)[] = []
  const read = vi.fn(() => new Promise<ThumbnailContent>((resolve) => answers.push(resolve)))
  brain.handle('chat.attachmentPreview', read)
  const answer = async (data = 'AAAA'): Promise<void> => {
    // A request may not have reached the handler yet, so this waits for one before taking its
    // resolver.
    await vi.waitFor(() => expect(answers).not.toHaveLength(0))
    answers.shift()?.({ type: 'image', mimeType: 'image/png', data })
  }
  return { previews: new ImagePreviews(peer), brain, read, answer }
}

test('pictures in sight are read two at a time, and one that two places show is read once', async () => {
  const { previews: all, read, answer } = previews()
  const pictures = [picture(), picture(), picture()]
  // Six calls make three entries, since the second round finds each key already there. Two reads
  // start and the third waits for a free turn.
  for (const each of [...pictures, ...pictures]) all.show(each, messageId)
  await vi.waitFor(() => expect(read).toHaveBeenCalledTimes(2))
  for (const _ of pictures) await answer()
  await vi.waitFor(() => expect(pictures.map((each) => all.peek(imageKey(each))?.state)).toEqual(['ready', 'ready', 'ready']))
  expect(read).toHaveBeenCalledTimes(3)
})

test('those out of sight are kept up to a number, and one in sight never goes', async () => {
  const { previews: all, answer } = previews()
  const shown = picture()
  all.show(shown, messageId)
  await answer()
  // One more than the 32 that are kept out of sight, so exactly one has to go.
  const passed = Array.from({ length: 33 }, picture)
  for (const each of passed) {
    const leave = all.show(each, messageId)
    await answer()
    await vi.waitFor(() => expect(all.peek(imageKey(each))?.state).toBe('ready'))
    leave()
  }
  // The first picture still has a viewer, and of the others the one seen longest ago is gone.
  expect([shown, ...passed].map((each) => all.peek(imageKey(each)) !== undefined)).toEqual([true, false, ...passed.slice(1).map(() => true)])
})

test('a picture is read again once the message has another one, or the permissions change', async () => {
  const { previews: all, brain, read, answer } = previews()
  const shown = picture()
  all.show(shown, messageId)
  await answer()
  await vi.waitFor(() => expect(all.peek(imageKey(shown))?.state).toBe('ready'))
  const route = { runId: messageId, messageId }
  brain.emit('chat.attachments', { ...route, attachments: [shown] })
  expect(read).toHaveBeenCalledOnce()
  // The size is part of the key, so the entry shown no longer matches the message and is read
  // again.
  brain.emit('chat.attachments', { ...route, attachments: [{ ...shown, size: 5 }] })
  expect(all.peek(imageKey(shown))?.state).toBe('reading')
  // This data is far too short to be scaled down, so the address can be compared whole.
  await answer('BBBB')
  await vi.waitFor(() => expect(all.peek(imageKey(shown))).toEqual({ state: 'ready', source: 'data:image/png;base64,BBBB' }))
})
