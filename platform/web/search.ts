/*
 * Asks one of five search engines and turns its answer, be it a web page, a feed or JSON, into the
 * same short list of plain-text results. `searchWeb` builds the address with `searchUrl`, fetches,
 * and hands the text to the reader for that provider. Engines without a key go through `webFetch`,
 * while those with one go through `askApi`, which calls `fetch` directly. Whatever the source,
 * `resultOf` makes the final result, so titles and snippets pass through `plain` at least once.
 */
import * as z from 'zod'

import { ExecError } from '../base/execError.ts'
import { webFetch, type WebFetchOptions } from './webFetch.ts'

export interface SearchResult {
  readonly title: string
  readonly url: string
  readonly snippet: string
}

/** Who is asked. `address` is for another server that answers alike. */
export type SearchEngine =
  | { readonly provider: 'duckduckgo' | 'bing'; readonly address?: string }
  | { readonly provider: 'brave' | 'tavily'; readonly apiKey: string; readonly address?: string }
  | { readonly provider: 'searxng'; readonly address: string }

const ADDRESSES = {
  duckduckgo: 'https://html.duckduckgo.com/html/',
  bing: 'https://www.bing.com/search',
  brave: 'https://api.search.brave.com/res/v1/web/search',
  tavily: 'https://api.tavily.com/search',
} as const

const MAX_RESULTS = 10
const TIMEOUT_MS = 20_000

/** The page that a search asks. */
export function searchUrl(engine: SearchEngine, query: string): string {
  if (engine.provider === 'searxng') return withQuery(`${engine.address.replace(/\/+$/, '')}/search`, { q: query, format: 'json' })
  // An address given by the caller wins over the built-in one. Tavily's stays without parameters,
  // since its query travels in the body of the POST.
  const address = engine.address ?? ADDRESSES[engine.provider]
  // A feed is much easier to read than the page for people.
  return engine.provider === 'tavily' ? address : withQuery(address, { q: query, ...(engine.provider === 'bing' && { format: 'rss' }) })
}

/** The first results, best first. */
export async function searchWeb(engine: SearchEngine, query: string, options: WebFetchOptions): Promise<SearchResult[]> {
  const url = searchUrl(engine, query)
  switch (engine.provider) {
    case 'duckduckgo':
      return fromPage(await textAt(url, options))
    case 'bing':
      return fromFeed(await textAt(url, options))
    case 'searxng':
      return read(SearxngSchema, await textAt(url, { ...options, accept: 'application/json' })).results.map(({ title, url: link, content }) => resultOf(title, link, content))
    case 'brave': {
      const answer = await askApi(url, { headers: { accept: 'application/json', 'x-subscription-token': engine.apiKey } }, options)
      return read(BraveSchema, answer).web.results.map(({ title, url: link, description }) => resultOf(title, link, description))
    }
    case 'tavily': {
      const headers = { authorization: `Bearer ${engine.apiKey}`, 'content-type': 'application/json' }
      const answer = await askApi(url, { method: 'POST', headers, body: JSON.stringify({ query, max_results: MAX_RESULTS }) }, options)
      return read(TavilySchema, answer).results.map(({ title, url: link, content }) => resultOf(title, link, content))
    }
  }
}

/**
 * Missing and null both become an empty string, so a result without a title or snippet is kept.
 * One without a `url` fails the whole answer.
 */
const text = z.string().nullish().transform((value) => value ?? '')
const link = { title: text, url: z.string() }
/**
 * The cut comes after the check of the whole array, so a malformed eleventh item still fails the
 * answer.
 */
const atMost = <Item extends z.ZodType>(item: Item) => z.array(item).transform((items) => items.slice(0, MAX_RESULTS))
const SearxngSchema = z.object({ results: atMost(z.object({ ...link, content: text })) })
const TavilySchema = SearxngSchema
/**
 * An answer without `web` counts as no results and not as an error.
 */
const BraveSchema = z.object({ web: z.object({ results: atMost(z.object({ ...link, description: text })) }).default({ results: [] }) })

function read<Schema extends z.ZodType>(schema: Schema, answer: string): z.output<Schema> {
  try {
    // Text that is no JSON and JSON of the wrong shape end in the same `body_failed`.
    return schema.parse(JSON.parse(answer))
  } catch (error) {
    throw new ExecError('web_failed', 'body_failed', { cause: error })
  }
}

async function textAt(url: string, options: WebFetchOptions): Promise<string> {
  // The options come last, so a caller's own `timeoutMs` replaces this one.
  const { bytes } = await webFetch(url, { timeoutMs: TIMEOUT_MS, ...options })
  return new TextDecoder().decode(bytes)
}

/** With the person's key, which goes nowhere else. */
async function askApi(url: string, request: RequestInit, { signal, mayVisit }: WebFetchOptions): Promise<string> {
  // `webFetch` asks this by itself; here it has to be done by hand, and a throw stops the request
  // before the key is sent.
  await mayVisit?.(new URL(url))
  // A redirect makes the call fail, as following it could carry the key to another address. Only
  // the caller's own signal counts as `cancelled`; running out of time is reported as
  // `connection_failed`.
  const response = await fetch(url, { ...request, redirect: 'error', signal: AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]) }).catch((error: unknown) => {
    throw new ExecError('web_failed', signal.aborted ? 'cancelled' : 'connection_failed', { cause: error })
  })
  if (!response.ok) throw new ExecError('web_failed', 'http_status', { cause: new Error(`HTTP ${response.status}`) })
  return response.text()
}

/** The plain page for browsers without scripts. Each title is a link that leads to the result through the engine. */
function fromPage(html: string): SearchResult[] {
  // Each part runs from one title link to the next, so a result without a snippet cannot take that
  // of its neighbour. The piece before the first link is dropped.
  const results = html.split(/<a\b(?=[^>]*class="result__a")/).slice(1).flatMap((part) => {
    const [, href = '', title = ''] = /^[^>]*href="([^"]*)"[^>]*>(.*?)<\/a>/s.exec(part) ?? []
    const shown = URL.parse(plain(href), ADDRESSES.duckduckgo)
    const url = shown?.searchParams.get('uddg') ?? shown?.href ?? ''
    // Advertisements lead through the engine's own counter.
    return url.includes('duckduckgo.com/y.js') ? [] : resultOf(title, url, /class="result__snippet"[^>]*>(.*?)<\/a>/s.exec(part)?.[1] ?? '')
  })
  // Links that could not be parsed have an empty URL and go here too. Filtering before the cut
  // keeps them from using up places among the ten.
  return results.filter(({ url }) => /^https?:/.test(url)).slice(0, MAX_RESULTS)
}

function fromFeed(xml: string): SearchResult[] {
  // The piece before the first `<item>` holds the title of the feed itself, so counting starts at
  // 1.
  const items = xml.split('<item>').slice(1, MAX_RESULTS + 1)
  const field = (item: string, name: string): string => new RegExp(`<${name}>(.*?)</${name}>`, 's').exec(item)?.[1] ?? ''
  // The description is HTML escaped inside XML: this pass turns `&lt;b&gt;` into `<b>`, and the
  // one in `resultOf` removes the tag. The link is decoded only here, because `resultOf` leaves
  // URLs alone.
  return items.map((item) => resultOf(field(item, 'title'), plain(field(item, 'link')), plain(field(item, 'description'))))
}

const resultOf = (title: string, url: string, snippet: string): SearchResult => ({ title: plain(title), url, snippet: plain(snippet) })

const ENTITIES: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: '\'', nbsp: ' ' }

/** Without tags, and with characters in place of their names. */
function plain(html: string): string {
  // Tags go first, so an escaped `&lt;b&gt;` survives as the visible text `<b>`. Replaced text is
  // not scanned again, so `&amp;lt;` gives `&lt;` and not `<`.
  const characters = html.replaceAll(/<[^>]*>/g, '').replaceAll(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (whole: string, decimal?: string, hex?: string, name?: string) => {
    if (name !== undefined) return ENTITIES[name.toLowerCase()] ?? whole
    const code = decimal === undefined ? Number.parseInt(hex ?? '', 16) : Number(decimal)
    // `String.fromCodePoint` throws above 0x10ffff, so such a number stays as it was written, and
    // so does zero. `&#x2026;` is 8230 and becomes `…`.
    return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : whole
  })
  return characters.replaceAll(/\s+/g, ' ').trim()
}

function withQuery(address: string, parameters: Readonly<Record<string, string>>): string {
  const url = new URL(address)
  // `set` replaces a parameter of that name already in the address and keeps the others. It also
  // encodes, so `high tide` is sent as `high+tide`.
  for (const [name, value] of Object.entries(parameters)) url.searchParams.set(name, value)
  return url.href
}
