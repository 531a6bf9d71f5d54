/*
 * Takes web_search and web_fetch through a test Bot, against one local server that plays both the
 * search engine and the page. The steps build on each other: the engine is configured, refused
 * without consent, agreed to, searched, and removed at the end.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

import { expect, onTestFinished, test } from 'vitest'

import { lastText } from '../../../test/modelServer.ts'
import { defineService } from '../brain.ts'
import { runs } from '../engine/runs.ts'
import { startTestBot } from '../testBot.ts'
import { noLeave } from './wants.ts'

test('a Bot searches where the person agreed to it, and reads a page in parts', async () => {
  const server = createServer(({ url = '' }, response) => {
    const isSearch = url.startsWith('/search')
    response.setHeader('content-type', isSearch ? 'application/json' : 'text/plain')
    // The excerpt echoes the requested address, so the test can check the exact query that was
    // sent. Any other path gives 40,003 characters, three more than web_fetch returns at once.
    response.end(isSearch ? JSON.stringify({ results: [{ title: 'Tide', url: 'https://example.com/', content: url }] }) : `${'a'.repeat(40_000)}end`)
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  const baseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const permissions = defineService((brain) => {
    // Replaces the decision about calls for this Bot. The new `web` takes the place of the whole
    // one in noLeave, so its refusing mayVisit is gone, while paths, commands and sending are
    // still refused.
    runs(brain).authorize = async () => ({ allow: true, leave: { ...noLeave, web: { approvedOrigins: [baseUrl] } } })
    return {}
  }, { isFirst: true })
  await using bot = await startTestBot({ services: { zPermissions: permissions } })
  const { client } = bot.brain
  const use = async (tool: string, input: object): Promise<string> => {
    bot.server.answer = (request) => [request.messages.at(-1)?.role === 'tool' ? lastText(request) : { tool, input }]
    return (await bot.ask('Go')).content
  }
  expect(await client.call('search.getConfig')).toBeNull()
  expect(await client.call('search.setConfig', { provider: 'searxng', baseUrl })).toEqual({ provider: 'searxng', baseUrl, configured: true, disclosed: false })
  // Being configured is not enough: `disclosed` is still false.
  expect(await use('web_search', { query: 'tide' })).toContain('not agreed yet')
  // Consent holds for the endpoint that it names, so one that differs from the configured address
  // is rejected.
  await expect(client.call('search.disclose', { provider: 'searxng', expectedEndpoint: 'https://other.example/' })).rejects.toThrow('search_changed')
  await client.call('search.disclose', { provider: 'searxng', expectedEndpoint: baseUrl })
  expect(await use('web_search', { query: 'tide' })).toBe('1. Tide\nhttps://example.com/\n/search?q=tide&format=json')
  expect(await client.call('audit.list', { kind: 'search.sent' })).toMatchObject([{ detail: { providerName: 'searxng' } }])

  expect(await use('web_fetch', { url: `${baseUrl}/page` })).toMatch(/a\n\[There is more: read on with offset 40000\.\]$/)
  // Offset 40,000 skips every "a" and leaves only "end", with no notice of more after it.
  expect(await use('web_fetch', { url: `${baseUrl}/page`, offset: 40_000 })).toMatch(/\n\nend$/)
  expect(await client.call('search.removeConfig')).toEqual({ ok: true })
  expect(await client.call('search.getConfig')).toBeNull()
})
