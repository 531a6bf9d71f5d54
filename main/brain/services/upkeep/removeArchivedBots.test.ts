/*
 * Checks the 30-day limit for archived Bots by handing the removal a later date instead of
 * waiting.
 */
import { expect, test } from 'vitest'

import { type Brain, defineService } from '../../brain.ts'
import { startTestBot } from '../../testBot.ts'
import { removeArchivedBots } from './removeArchivedBots.ts'

test('an archived Bot goes for good after 30 days, and not a day earlier', async () => {
  let known: Brain | undefined
  // This service is there to catch the Brain, which the removal takes as its argument.
  const services = defineService((brain) => ({ brain: (known = brain) }), { isFirst: true })
  await using bot = await startTestBot({ services: { known: services } })
  const { client } = bot.brain
  const { id: botId } = await client.call('bots.create', { description: 'Garden', name: 'Rosa' })
  await client.call('bots.archive', { botId })
  const after = async (days: number): Promise<string[]> => {
    // A generator does nothing until it is iterated, so this empty loop is what carries out the
    // removal.
    if (known) for (const _ of removeArchivedBots(known, new Date(Date.now() + days * 86_400_000))) continue
    return (await client.call('bots.archived', {})).map(({ id }) => id)
  }
  expect(await after(29)).toEqual([botId])
  expect(await after(30)).toEqual([])
  expect(await client.call('bots.list')).toHaveLength(1)
})
