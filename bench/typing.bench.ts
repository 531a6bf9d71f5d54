/*
 * Opens the program against a model server whose reply never ends, and measures the time from a
 * key press to its painting. Rounds alternate between a paused and a running stream, so both sets
 * of times come from a conversation of nearly the same length. The median of the streaming times
 * is then set against one frame and against the quiet median. The page collects the times itself,
 * and `pressKeys` fetches them after each round.
 */
import type { Page } from 'playwright-core'

import { sleep } from '#platform/base/wait.ts'

import { startModelServer, type ModelServer } from '../test/modelServer.ts'
import { createDataFolder } from '../test/owner.ts'
import { connectModel, openWindow, quit } from '../test/window.ts'
import { median, type Ratio } from './ratio.ts'

const frameMs = 1000 / 60
/**
 * 200 pieces a second, so one is due each 5 ms, about three within a frame.
 */
const pieceMs = 1000 / 200
const rounds = 12
const keysPerRound = 15

/** How soon a key pressed in the message field is on the screen while a long reply streams. */
export async function measure(): Promise<Ratio[]> {
  await using server = await startModelServer()
  await using folder = await createDataFolder()
  await using window = await openWindow(folder.path)
  const { page } = window
  await connectModel(page, server)
  const stream = streamReply(server)
  const message = page.getByRole('textbox', { name: 'Message' })
  await message.fill('Tell me everything')
  await message.press('Enter')
  // At 5 ms a word this takes about five seconds, and the keys then meet a reply that is already
  // long.
  await page.getByRole('main').getByText('Word 1000').waitFor()

  // Installed after the message has been sent, so its Enter is not among the times.
  await page.evaluate(timeKeys)
  const streaming: number[] = []
  const quiet: number[] = []
  for (let round = 0; round < rounds; round++) {
    stream.paused = true
    quiet.push(...(await pressKeys(page)))
    // Last, for a stream that stood still would never notice that nobody reads it any more.
    stream.paused = false
    streaming.push(...(await pressKeys(page)))
  }
  await quit(window)
  const ours = median(streaming)
  return [
    { name: 'A key until it is painted while a reply streams / one frame', ours, base: frameMs, aim: 1 },
    { name: 'A key until it is painted while a reply streams / without one', ours, base: median(quiet) },
  ]
}

function streamReply(server: ModelServer): { paused: boolean } {
  const stream = { paused: false }
  server.answer = async function* () {
    let due = performance.now()
    for (let count = 1; ; count++) {
      while (stream.paused || performance.now() < due) {
        await sleep(1)
        // Moves the due time along during a pause. Otherwise a pause of one second would be
        // followed by a burst of 200 words.
        if (stream.paused) due = performance.now()
      }
      // Counts on from the due time, not from now: a piece due at 5 ms but sent at 7 is followed
      // by one due at 10, so late wake-ups do not slow the stream.
      due += pieceMs
      yield `Word ${count}${count % 60 === 0 ? '.\n\n' : ' '}`
    }
  }
  return stream
}

async function pressKeys(page: Page): Promise<number[]> {
  // Gives the page time to settle after the stream was paused or resumed.
  await sleep(200)
  for (let key = 0; key < keysPerRound; key++) {
    await page.keyboard.press('a')
    // Waits 20 to 40 ms at random, so that the keys do not keep falling on the same point of a
    // frame.
    await sleep(20 + Math.random() * 20)
  }
  await sleep(100)
  // `splice(0)` returns the times and empties the list, so each round gets only its own.
  return page.evaluate<number[]>('keyTimes.splice(0)')
}

// A task that a frame's own callback posts runs once that frame has been painted.
const timeKeys = `
  globalThis.keyTimes = []
  addEventListener('keydown', ({ timeStamp }) => requestAnimationFrame(() => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      keyTimes.push(performance.now() - timeStamp)
      port1.close()
    }
    port2.postMessage(null)
  }))`
