/*
 * Runs readPage, webFetch and htmlToText against a small HTTP server on this computer, whose paths
 * each stand for one kind of page or failure. The shared options approve the server's own origin,
 * since a loopback address is otherwise refused. The tests check the Markdown that comes out, the
 * code and reason of each failure, and the limits on size, visits and elements.
 */
import { once } from 'node:events'
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { gzipSync } from 'node:zlib'

import { afterAll, expect, it } from 'vitest'

import { htmlToText, readPage } from './readPage.ts'
import { webFetch } from './webFetch.ts'

const sentence = '<p>A sentence, with several words, that a person would want to read.</p>'
const pages: Record<string, RequestListener> = {
  '/article': (_, answer) => answer.setHeader('content-type', 'text/html; charset=gbk').end(Buffer.concat([
    Buffer.from('<title>'), Buffer.from([0xc4, 0xe3, 0xba, 0xc3]), Buffer.from(`</title><nav><a href="/">Menu</a></nav><article><h2>Heading</h2>${sentence.repeat(9)}<a href="more">More</a>
      <pre><code>a  b</code></pre><script>evil()</script></article>`),
  ])),
  '/list': (_, answer) => answer.setHeader('content-type', 'text/html').end(`<h1>All</h1><ul>${'<li><a href="/x">An entry</a></li>'.repeat(50)}</ul>`),
  '/data': (_, answer) => answer.setHeader('content-type', 'application/json').end('{"a":1}'),
  '/image': (_, answer) => answer.setHeader('content-type', 'image/png').end('png'),
  '/bomb': (_, answer) => answer.setHeader('content-encoding', 'gzip').end(gzipSync(Buffer.alloc(50_000_000))),
  '/loop': (_, answer) => answer.writeHead(302, { location: '/loop' }).end(),
  '/inside': (_, answer) => answer.writeHead(302, { location: 'http://169.254.169.254/secrets' }).end(),
  '/missing': (_, answer) => answer.writeHead(404).end(),
  '/slow': () => {},
}
/**
 * Port 0 lets the system pick a free one, so the origin can be put together only once the server
 * listens.
 */
const server = createServer((request, answer) => pages[request.url ?? '']?.(request, answer)).listen(0, '127.0.0.1')
await once(server, 'listening')
// The request to /slow never gets an answer, so its connection may have to be closed by force.
afterAll(() => server.close().closeAllConnections())
const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
const options = { signal: new AbortController().signal, approvedOrigins: [origin] }

it('gives the article of a page as Markdown, in any encoding, with whole links', async () => {
  const page = await readPage(`${origin}/article`, options)
  // The four raw bytes in the title are these two characters in GBK; read as UTF-8 they would come
  // out garbled.
  expect(page).toMatchObject({ title: '你好', url: `${origin}/article`, truncated: false })
  expect(page.text).toMatch(/^## Heading\n\nA sentence/)
  expect(page.text).toContain(`[More](${origin}/more)`)
  expect(page.text).toContain('```\na  b\n```')
  expect(page.text).not.toMatch(/Menu|evil/)
})

it('gives the whole of a page that is no article, and data as they are', async () => {
  // Counting all 50 entries shows that the list wasn't cut down to some part taken for an article.
  expect((await readPage(`${origin}/list`, options)).text.match(/An entry/g)).toHaveLength(50)
  expect((await readPage(`${origin}/data`, options)).text).toBe('{"a":1}')
})

it.each([
  ['/image', { code: 'web_blocked', reason: 'unsupported_content_type' }],
  ['/loop', { code: 'web_failed', reason: 'redirect_limit' }],
  ['/inside', { code: 'web_blocked', reason: 'private_address' }],
  ['/missing', { code: 'web_failed', reason: 'http_status' }],
  ['/slow', { code: 'web_failed', reason: 'timeout' }],
])('fails for %s with its reason', async (path, failure) => {
  // Only /slow gets a short limit; with it, the other paths might time out before they fail for
  // their own reason.
  await expect(readPage(origin + path, { ...options, timeoutMs: path === '/slow' ? 50 : 30_000 })).rejects.toMatchObject(failure)
})

it('cuts off what unpacks to more than was asked for', async () => {
  // Fifty million zero bytes pack into a small answer, so the limit has to count unpacked bytes.
  const { bytes, truncated } = await webFetch(`${origin}/bomb`, { ...options, maxBytes: 1_000 })
  expect([bytes.length, truncated]).toEqual([1_000, true])
})

it('asks before every request, and goes to this computer only where that was approved', async () => {
  const mayVisit = (url: URL): void => { if (url.pathname === '/data') throw new Error('refused') }
  await expect(webFetch(`${origin}/data`, { ...options, mayVisit })).rejects.toThrow()
  // The same address without approved origins, which shows that the approval alone opens the way
  // to it.
  await expect(webFetch(`${origin}/data`, { signal: options.signal })).rejects.toMatchObject({ code: 'web_blocked', reason: 'private_address' })
})

it('gives up on pages with too many elements', async () => {
  // Each tag opens a paragraph of its own, so 50 of them exceed the limit of 20.
  await expect(htmlToText('<p>'.repeat(50), { maxElements: 20, signal: options.signal })).rejects.toMatchObject({ reason: 'html_failed' })
})
