/*
 * Runs every search provider against a throwaway server on the loopback address, which notes how
 * it was asked and sends a canned answer. A row holds the provider, the request expected from it,
 * the answer, and the one result that must come out. The query is the same throughout, so the rows
 * differ only in how it travels and how the answer is read.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

import { expect, onTestFinished, test } from 'vitest'

import { type SearchEngine, searchWeb } from './search.ts'

/**
 * The first link hides its target in `uddg`; the second leads through `y.js` and must vanish, so
 * one result is left.
 */
const page = `<div class="result"><h2><a rel="nofollow" class="result__a" href="//duckduckgo.com/l/?uddg=https%3A%2F%2Fexample.com%2Fa%3Fb%3D1&amp;rut=x">The <b>tide</b> &amp; you</a></h2>
<a class="result__snippet" href="#">Twice a&nbsp;day&#x2026;</a></div>
<div><a class="result__a" href="https://duckduckgo.com/y.js?ad_domain=shop.example">Buy</a></div>`
/**
 * The title is escaped twice and decoded once, so `&amp;amp;` ends as `&amp;`. The description is
 * decoded twice, so its escaped `<b>` is removed as a tag.
 */
const feed = '<rss><channel><title>x</title><item><title>Tide &amp;amp; moon</title><link>https://example.com/?a=1&amp;b=2</link><description>It &lt;b&gt;pulls&lt;/b&gt;</description></item></channel></rss>'
const json = (results: object): string => JSON.stringify(results)
const found = { title: 'Tide', url: 'https://example.com/' }

test.each<[SearchEngine['provider'], string, string, object]>([
  ['duckduckgo', 'GET /?q=high+tide', page, { title: 'The tide & you', url: 'https://example.com/a?b=1', snippet: 'Twice a day…' }],
  ['bing', 'GET /?q=high+tide&format=rss', feed, { title: 'Tide &amp; moon', url: 'https://example.com/?a=1&b=2', snippet: 'It pulls' }],
  ['searxng', 'GET /search?q=high+tide&format=json', json({ results: [{ ...found, content: 'Twice' }] }), { ...found, snippet: 'Twice' }],
  ['brave', 'GET /?q=high+tide key', json({ web: { results: [{ ...found, description: 'Twice' }] } }), { ...found, snippet: 'Twice' }],
  ['tavily', 'POST / Bearer key', json({ results: [{ ...found, content: null }] }), { ...found, snippet: '' }],
])('%s is asked in its own way, and its answer read', async (provider, asked, answer, result) => {
  const requests: string[] = []
  const server = createServer(({ method, url, headers }, response) => {
    // Without a key the third entry is undefined and filtered out, which leaves just method and
    // path.
    requests.push([method, url, headers['x-subscription-token'] ?? headers.authorization].filter(Boolean).join(' '))
    response.end(answer)
  }).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const engine: SearchEngine = provider === 'brave' || provider === 'tavily' ? { provider, apiKey: 'key', address: `${origin}/` } : { provider, address: `${origin}/` }
  // Providers read through `webFetch` would be refused a loopback address if its origin were not
  // approved here.
  expect(await searchWeb(engine, 'high tide', { signal: new AbortController().signal, approvedOrigins: [origin] })).toEqual([result])
  expect(requests).toEqual([asked])
})
