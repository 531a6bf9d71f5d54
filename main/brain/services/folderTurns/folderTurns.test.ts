/*
 * Follows three Bots through overlapping folders, with an event logged for each wait and each
 * start, so that the order of turns can be compared.
 */
import { expect, test } from 'vitest'

import { FolderTurns } from './folderTurns.ts'

test('another Bot waits for its turn in a folder, and whoever is stopped no longer stands in the way', async () => {
  const turns = new FolderTurns()
  const events: string[] = []
  const take = async (botId: string, folder: string, signal = new AbortController().signal) => {
    const end = await turns.take(botId, [folder], signal, (other) => events.push(`${botId} waits for ${other}`))
    events.push(`${botId} in ${folder}`)
    return end
  }
  const endAda = await take('ada', '/project')
  const endAdaToo = await take('ada', '/project/a')
  // `/projects` only begins like `/project` and isn't inside it, so Ben needn't wait.
  const endBen = await take('ben', '/projects')
  const stop = new AbortController()
  const stopped = take('ben', '/project/a/b', stop.signal)
  const cleo = take('cleo', '/project')
  // `take` reports a wait before its first `await`, so both waits are already logged here.
  expect(events).toEqual(['ada in /project', 'ada in /project/a', 'ben in /projects', 'ben waits for ada', 'cleo waits for ada'])

  endAda()
  stop.abort()
  ;(await stopped)()
  expect(events.slice(5)).toEqual(['ben in /project/a/b'])
  endAdaToo()
  ;(await cleo)()
  expect(events.slice(6)).toEqual(['cleo in /project'])
  endBen()
})
