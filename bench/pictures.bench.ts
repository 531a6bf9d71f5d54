/*
 * Fills a topic with the same number of messages twice, each time in its own data folder: once
 * with pictures throughout and once with pictures only at the end. The program is then stopped and
 * started again on that folder. The new run gives the time of the first reply, the median of nine
 * later ones and the brain's memory, and the full topic is held against the short one.
 */
import { randomBytes } from 'node:crypto'
import { crc32, deflateSync } from 'node:zlib'

import { MAX_ATTACHMENTS } from '#contract/attachments/limits.ts'

import { attachClient } from '../test/client.ts'
import { startModelServer } from '../test/modelServer.ts'
import { createDataFolder, startOwner } from '../test/owner.ts'
import { ask, setUpBot } from './bot.ts'
import { median, type Ratio } from './ratio.ts'
import { residentBytes } from './residentBytes.ts'

const pictures = 1000
const rounds = 9

/** About as many as a request has, however many there are. */
const latest = 10

/** What a topic with a thousand pictures costs a brain that has just started, against the same topic with the latest few. */
export async function measure(): Promise<Ratio[]> {
  await using server = await startModelServer()
  server.answer = () => ['Nice']
  const full = await measureTopic(server.baseUrl, pictures)
  const short = await measureTopic(server.baseUrl, latest)
  const name = (what: string): string => `${what} in a topic of ${pictures} pictures / of ${latest}`
  return [
    { name: name('The first reply'), ours: full.firstMs, base: short.firstMs, aim: 1.5 },
    { name: name('A later reply'), ours: full.laterMs, base: short.laterMs, aim: 1.25 },
    { name: name("The brain's memory"), ours: full.bytes, base: short.bytes, aim: 1.25 },
  ]
}

async function measureTopic(baseUrl: string, shown: number) {
  await using folder = await createDataFolder()
  const botId = await inProgram(folder.path, async (client) => {
    const id = await setUpBot(client, baseUrl)
    for (let sent = 0; sent < pictures; sent += MAX_ATTACHMENTS) {
      // With 10 shown, only messages from sent = 990 on carry pictures; with 1000 shown, all do.
      // Array.from calls picture for each place, so each one has its own noise.
      const attachments = sent < pictures - shown ? undefined : Array.from({ length: MAX_ATTACHMENTS }, picture)
      await ask(client, { botId: id, text: `From ${sent}`, attachments })
    }
    return id
  })
  // A second run on the same folder leaves the brain with only what was stored, so the first
  // question below meets it freshly started.
  return await inProgram(folder.path, async (client) => {
    const firstMs = await ask(client, { botId, text: 'Which was the best?' })
    const later: number[] = []
    for (let round = 0; round < rounds; round++) later.push(await ask(client, { botId, text: 'And now?' }))
    // Memory has to be read while the program still runs, since /proc has no entry for a process
    // that has ended.
    return { firstMs, laterMs: median(later), bytes: residentBytes(client.descriptor.utilityPid) }
  })
}

/**
 * Waiting for the owner's end matters as much as the stop: measureTopic starts the next program on
 * the same folder as soon as this returns.
 */
async function inProgram<Result>(dataDir: string, work: (client: Awaited<ReturnType<typeof attachClient>>) => Promise<Result>): Promise<Result> {
  await using owner = startOwner(dataDir)
  using client = await attachClient(dataDir)
  const result = await work(client)
  await client.control({ type: 'stop-service' })
  await owner.ended
  return result
}

/** Noise, which no format makes smaller: about 100 KB, as a small screenshot has. */
function picture() {
  const [width, height] = [200, 170]
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  // Eight bits per channel and colour type 2, which is plain RGB; the three bytes after them stay
  // zero.
  header.set([8, 2], 8)
  // Each line starts with a zero byte, meaning no filter, followed by 600 random bytes. 170 lines
  // of 601 bytes make 102,170.
  const lines = Buffer.concat(Array.from({ length: height }, () => Buffer.concat([Buffer.alloc(1), randomBytes(width * 3)])))
  const signature = Buffer.from('89504e470d0a1a0a', 'hex')
  const data = Buffer.concat([signature, chunk('IHDR', header), chunk('IDAT', deflateSync(lines, { level: 0 })), chunk('IEND', Buffer.alloc(0))])
  return { kind: 'image', name: 'screen.png', mimeType: 'image/png', data: data.toString('base64') } as const
}

/**
 * A PNG chunk's length counts the data alone, while its checksum covers type and data. The empty
 * IEND chunk thus has length 0 and takes 12 bytes.
 */
function chunk(type: string, data: Buffer): Buffer {
  const length = Buffer.alloc(4)
  length.writeUInt32BE(data.length)
  const content = Buffer.concat([Buffer.from(type, 'latin1'), data])
  const check = Buffer.alloc(4)
  check.writeUInt32BE(crc32(content))
  return Buffer.concat([length, content, check])
}
