import type { ChatSend } from '#contract/app/chat.ts'

import type { Client } from '../test/client.ts'
import { testModel } from '../test/modelServer.ts'

/** Connects a model server to a new program, as a person does with the first questions; gives the main Bot's id. */
export async function setUpBot({ brain }: Client, baseUrl: string): Promise<string> {
  const models = [{ id: testModel, input: ['text' as const, 'image' as const] }]
  const { id: provider } = await brain.call('customProviders.upsert', { name: 'Bench', baseUrl, api: 'openai-completions', models })
  await brain.call('settings.set', { initializeMainBot: true, defaultModel: { provider, id: testModel, thinkingLevel: 'off' } })
  const [bot] = await brain.call('bots.list')
  if (!bot) throw new Error('There is no main Bot')
  return bot.id
}

/** Sends a message and waits for the end of its reply; gives the milliseconds until that began. */
export async function ask({ brain }: Client, message: ChatSend): Promise<number> {
  const begun = Promise.withResolvers<number>()
  const ended = Promise.withResolvers<void>()
  const stops = [
    brain.on('chat.delta', () => begun.resolve(performance.now())),
    brain.on('chat.done', () => ended.resolve()),
    brain.on('chat.error', ({ code }) => ended.reject(new Error(code))),
  ]
  try {
    const start = performance.now()
    await brain.call('chat.send', message)
    await ended.promise
    return (await begun.promise) - start
  } finally {
    for (const stop of stops) stop()
  }
}
