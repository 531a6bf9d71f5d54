/*
 * Sends documents of several kinds through a running owner and looks at what reaches the model
 * server. `send` is the path for all of them: it uploads one file with a message, waits for the
 * reply and returns the messages of the last request as JSON text. Two models differ in whether
 * they take pictures, which decides what becomes of a scanned page.
 */
import { expect, test } from 'vitest'

import { fileMime } from '#contract/attachments/fileTypes.ts'
import { lockedPdf, scannedPdf, writtenPdf } from '#main/host/attachments/fixtures/pdf.ts'
import { presentation, wordDocument, workbook } from '#platform/office/exampleDocument.ts'

import { attachClient } from './client.ts'
import { startModelServer } from './modelServer.ts'
import { createDataFolder, startOwner } from './owner.ts'

test('models read the documents that people send, look at scanned ones, and are spared those that nobody can open', async () => {
  await using server = await startModelServer()
  await using folder = await createDataFolder()
  await using owner = startOwner(folder.path)
  using client = await attachClient(folder.path)
  const { brain } = client
  // The first model names no input kinds and is treated as one that can't see; the second takes
  // pictures too.
  const models = [{ id: 'reads' }, { id: 'sees', input: ['text' as const, 'image' as const] }]
  const { id: provider } = await brain.call('customProviders.upsert', { name: 'Mine', baseUrl: server.baseUrl, api: 'openai-completions', models })
  const choose = (id: string) => brain.call('settings.set', { initializeMainBot: true, defaultModel: { provider, id, thinkingLevel: 'off' } })
  const send = async (name: string, document: Buffer) => {
    const [bot] = await brain.call('bots.list')
    const mimeType = fileMime(name)
    if (!bot || !mimeType) throw new Error('Nothing can be sent')
    // Listens before sending, so that the end of a quick reply isn't missed. When the call itself
    // rejects, this promise is not awaited.
    const done = new Promise((resolve) => brain.on('chat.done', resolve))
    const attachments = [{ kind: 'file' as const, name, mimeType, data: document.toString('base64') }]
    // A new topic for each document keeps the text of an earlier one from passing for this one's.
    // The longer timeout leaves room for the conversion, which is part of the call.
    await brain.call('chat.send', { botId: bot.id, text: 'Look', newTopic: true, attachments }, { timeoutMs: 110_000 })
    await done
    return JSON.stringify(server.requests.at(-1)?.messages)
  }

  await choose('reads')
  expect(await send('a.pdf', writtenPdf('The harbour opens at seven'))).toContain('The harbour opens at seven')
  expect(await send('a.docx', wordDocument('Dear Ann'))).toContain('Dear Ann')
  // Cells are parted by a tab. In JSON text that is a backslash and a t, hence the doubled
  // backslash here.
  expect(await send('a.xlsx', workbook({ Prices: [['Tea', 3]] }))).toContain('Tea\\t3')
  expect(await send('a.pptx', presentation(['Plans', 'More tea']))).toContain('More tea')
  // Sound isn't turned into text: the model gets a path to the stored file instead.
  expect(await send('a.mp3', Buffer.from('no music'))).toContain('/attachments/')
  // Documents that can't be used make the sending itself fail, each with its own code, and the
  // model isn't needed for that.
  await expect(send('a.pdf', scannedPdf('JPXDecode'))).rejects.toThrow('scanned_pdf_unsupported')
  await expect(send('a.pdf', lockedPdf())).rejects.toThrow('attachment_password')
  await expect(send('a.docx', Buffer.from('no document'))).rejects.toThrow('attachment_conversion')
  await choose('sees')
  // The same kind of scan that the first model couldn't use goes to this one as a picture.
  expect(await send('a.pdf', scannedPdf('JBIG2Decode'))).toContain('data:image/png;base64,')
  await client.control({ type: 'stop-service' })
  expect(await owner.ended).toBe(0)
}, 300_000)
