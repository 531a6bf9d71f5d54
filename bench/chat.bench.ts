/*
 * Times the first words of a reply through the running program and straight from the model server
 * behind it. Server, folder, owner and client are opened in that order and closed in reverse. Both
 * ways run in turn, and their medians give a ratio and a difference.
 */
import { attachClient } from '../test/client.ts'
import { startModelServer, testModel } from '../test/modelServer.ts'
import { createDataFolder, startOwner } from '../test/owner.ts'
import { ask, setUpBot } from './bot.ts'
import { sideBySide, type Ratio } from './ratio.ts'

const allowedMs = 2

/** How soon a reply begins after "chat.send", against asking the same model server directly. */
export async function measure(): Promise<Ratio[]> {
  await using server = await startModelServer()
  await using folder = await createDataFolder()
  await using owner = startOwner(folder.path)
  using client = await attachClient(folder.path)
  const botId = await setUpBot(client, server.baseUrl)

  const direct = async (): Promise<number> => {
    const start = performance.now()
    const body = JSON.stringify({ model: testModel, stream: true, messages: [{ role: 'user', content: 'Hello' }] })
    const response = await fetch(`${server.baseUrl}/chat/completions`, { method: 'POST', body })
    let text = ''
    let time = Number.NaN
    for await (const chunk of response.body ?? []) {
      text += Buffer.from(chunk).toString()
      // The phrase may be split between chunks, so the search covers all text so far. Reading goes
      // on to the end after the hit, and a reply without the phrase gives NaN.
      if (Number.isNaN(time) && text.includes('You said')) time = performance.now() - start
    }
    return time
  }
  const times = await sideBySide(60, () => ask(client, { botId, text: 'Hello', newTopic: true }), direct)
  await client.control({ type: 'stop-service' })
  await owner.ended
  // Medians of 9 ms and 7.5 ms leave 1.5 against the 2 allowed, a ratio of 0.75.
  return [
    { name: "A reply's first piece / the same piece straight from the model server", ...times },
    { name: `What the program adds to it / the ${allowedMs} ms that it may`, ours: times.ours - times.base, base: allowedMs, aim: 1 },
  ]
}
