/*
 * Checks who may load an image from the web and what each outcome of the fetch is reported as. The
 * web is replaced by a mock, while store, permissions and client calls are those of a running
 * brain. The steps share one Bot and one message, and the last one takes away the right to the
 * web.
 */
import { expect, test, vi } from 'vitest'

import { ExecError } from '#platform/base/execError.ts'
import { webFetch } from '#platform/web/webFetch.ts'
import { createBot } from '#store/testStore.ts'

import { type Brain, defineService } from '../../brain.ts'
import { createDataFolder, startTestBrain } from '../../testBrain.ts'

// Vitest moves this above the imports, and it also covers the dynamic import inside the method, so
// no request leaves the test.
vi.mock('#platform/web/webFetch.ts')

test('an image is loaded only for the message that shows it, from a Bot that may go to the web', async () => {
  await using folder = await createDataFolder()
  let brain: Brain | undefined
  // The added service exists to get hold of the brain, whose store the test needs to write
  // messages directly.
  const running = await startTestBrain(folder.path, { services: { access: defineService((owner) => (brain = owner), { isFirst: true }) } })
  const { client } = running
  try {
    if (!brain) throw new Error('No brain')
    const { store } = brain
    const bot = createBot(store)
    const conversationId = store.topics.currentDm(bot.id).id
    const write = (role: 'user' | 'assistant', content: string): string => store.messages.create({ conversationId, role, content, status: 'done' }).id
    const url = 'https://example.com/map.png?a=1&b=2'
    // The message holds the address with &amp;amp; as Markdown may have it, while the request has
    // the plain sign. Both must be seen as the same address.
    const image = { botId: bot.id, messageId: write('assistant', `![Map](${url.replace('&', '&amp;')})`), url }
    const allowed = async (changes: Partial<typeof image>): Promise<boolean> =>
      (await client.call('chat.externalImageStatus', { ...image, ...changes })).allowed
    expect(await allowed({})).toBe(true)
    // From here each case spoils one thing: the address, the Bot, and then the author of the
    // message, who is the user.
    expect(await allowed({ url: 'https://example.com/other.png' })).toBe(false)
    expect(await allowed({ botId: crypto.randomUUID() })).toBe(false)
    expect(await allowed({ messageId: write('user', url) })).toBe(false)

    const load = () => client.call('chat.loadExternalImage', { ...image, requestId: crypto.randomUUID(), confirmed: true })
    // Serves a single load, so each one needs its own answer first. With latin1 each character
    // becomes one byte, which keeps the signature of the file as written.
    const answer = (text: string, truncated = false) =>
      vi.mocked(webFetch).mockResolvedValueOnce({ url, contentType: 'image/png', charset: undefined, bytes: Buffer.from(text, 'latin1'), truncated })
    answer('GIF89a...')
    // The answer claims to be image/png, but the type comes from the bytes, which start as a GIF.
    expect(await load()).toEqual({ status: 'loaded', image: { mimeType: 'image/gif', data: Buffer.from('GIF89a...').toString('base64') } })
    answer('<script>')
    expect(await load()).toEqual({ status: 'not_image' })
    // These bytes would pass as a GIF, so this shows that being cut off is looked at first.
    answer('GIF89a', true)
    expect(await load()).toEqual({ status: 'too_large' })
    vi.mocked(webFetch).mockRejectedValueOnce(new ExecError('web_failed', 'dns_failed'))
    expect(await load()).toEqual({ status: 'network' })

    const requestId = crypto.randomUUID()
    // This fetch never ends by itself; it fails only once its signal is aborted.
    vi.mocked(webFetch).mockImplementationOnce((_, { signal }) =>
      new Promise((_done, fail) => signal.addEventListener('abort', () => fail(new ExecError('web_failed', 'cancelled')))))
    // Not awaited yet, because the cancel below has to arrive while the load is still under way.
    const cancelled = client.call('chat.loadExternalImage', { ...image, requestId, confirmed: true })
    await client.call('chat.cancelExternalImage', { requestId })
    expect(await cancelled).toEqual({ status: 'network' })

    // The permission is read anew on each call, so it also stops an image that could be loaded a
    // moment ago.
    store.bots.update(bot.id, { permissionOverrides: { web: 'never' } })
    expect([await allowed({}), await load()]).toEqual([false, { status: 'denied' }])
  } finally {
    await running.stop()
  }
})
