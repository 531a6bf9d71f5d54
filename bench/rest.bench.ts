import type { Page } from 'playwright-core'

import { sleep } from '#platform/base/wait.ts'

import { attachClient } from '../test/client.ts'
import { startModelServer } from '../test/modelServer.ts'
import { createDataFolder } from '../test/owner.ts'
import { connectModel, openWindow, quit } from '../test/window.ts'
import { ask } from './bot.ts'
import type { Ratio } from './ratio.ts'

const messages = 200
const others = 20
const seconds = 10
const pieceMs = 20
/** Of each second; what a page at rest may take of a processor. */
const allowedMs = 10

/** What a long chat at which nobody does anything costs the processor, by itself and while other Bots write elsewhere. */
export async function measure(): Promise<Ratio[]> {
  await using server = await startModelServer()
  await using folder = await createDataFolder()
  await using window = await openWindow(folder.path)
  const { page } = window
  await connectModel(page, server)
  // Only then there is a model for the messages to come.
  await page.getByRole('textbox', { name: 'Message' }).waitFor()
  using client = await attachClient(folder.path)
  const [bot] = await client.brain.call('bots.list')
  if (!bot) throw new Error('There is no main Bot')
  for (let sent = 1; sent <= messages / 2; sent++) await ask(client, { botId: bot.id, text: `Message **${sent}**` })
  await page.getByRole('main').getByText(`You said: Message ${messages / 2}`).waitFor()

  const still = await busyMs(page)
  server.answer = async function* () {
    for (let word = 1; ; word++) {
      await sleep(pieceMs)
      yield `Word ${word} `
    }
  }
  for (let other = 1; other <= others; other++) {
    const { id } = await client.brain.call('bots.create', { name: `Helper ${other}`, description: 'Helps' })
    await client.brain.call('chat.send', { botId: id, text: 'Tell me everything' })
  }
  const working = await busyMs(page)
  await quit(window)
  return [
    { name: `A chat of ${messages} messages at rest / the ${allowedMs} ms a second that it may`, ours: still, base: allowedMs, aim: 1 },
    { name: `The same while ${others} other Bots write / the ${allowedMs} ms a second`, ours: working, base: allowedMs },
  ]
}

/** How long the page's main thread works in a second. */
async function busyMs(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  const taken = async (): Promise<number> => {
    const { metrics } = await session.send('Performance.getMetrics')
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN) * 1000
  }
  // What came before has to settle.
  await sleep(3000)
  const before = await taken()
  await sleep(seconds * 1000)
  const busy = (await taken()) - before
  await session.detach()
  return busy / seconds
}
