import { Worker } from 'node:worker_threads'

import { ExecError } from '../base/execError.ts'
import { untilAborted } from '../base/wait.ts'
import type { PageText, PageTextAnswer, PageTextInput } from './pageTextWorker.ts'
import { webFetch, type WebDocument, type WebFetchOptions } from './webFetch.ts'

export interface WebPage extends PageText {
  /** Where the redirects ended. */
  readonly url: string
  readonly truncated: boolean
}

/** More elements than any page that people read. */
const MAX_ELEMENTS = 200_000
const CONVERSION_MS = 20_000

/** The text of a public page in Markdown, without the menus and advertisements around it. */
export async function readPage(address: string, options: WebFetchOptions): Promise<WebPage> {
  const document = await webFetch(address, options)
  const { url, contentType, truncated } = document
  if (contentType === 'text/html' || contentType === 'application/xhtml+xml') {
    return { url, truncated, ...(await htmlToText(textOf(document), { url, maxElements: MAX_ELEMENTS, signal: options.signal })) }
  }
  if (!/^text\/|^application\/(?:.*\+)?(?:json|xml|javascript|yaml|toml)$/.test(contentType)) {
    throw new ExecError('web_blocked', 'unsupported_content_type')
  }
  return { url, truncated, title: '', text: textOf(document) }
}

/** Runs in a thread of its own, since a large page takes seconds. */
export async function htmlToText(
  html: string,
  { url = '', maxElements, signal }: { readonly url?: string; readonly maxElements: number; readonly signal: AbortSignal },
): Promise<PageText> {
  signal.throwIfAborted()
  const input: PageTextInput = { html, url, maxElements }
  const worker = new Worker(new URL(import.meta.url.endsWith('.ts') ? 'pageTextWorker.ts' : 'pageTextWorker.js', import.meta.url), {
    workerData: input,
    resourceLimits: { maxOldGenerationSizeMb: 1024 },
  })
  const { promise, resolve } = Promise.withResolvers<PageTextAnswer>()
  const fail = (): void => resolve({ ok: false })
  worker.on('message', resolve).on('error', fail).on('exit', fail)
  const timer = setTimeout(fail, CONVERSION_MS)
  try {
    const answer = await untilAborted(promise, signal)
    if (!answer.ok) throw new ExecError('web_failed', 'html_failed')
    return { title: answer.title, text: answer.text }
  } finally {
    clearTimeout(timer)
    await worker.terminate()
  }
}

/** By the byte order mark, the header, or what the page says of itself, in this order. */
function textOf({ bytes, charset }: WebDocument): string {
  const start = bytes.subarray(0, 2048).toString('latin1')
  const named = charset ?? /<meta[^>]+charset\s*=\s*["']?([\w:.-]+)/i.exec(start)?.[1] ?? 'utf-8'
  const marked = start.startsWith('\xFF\xFE') ? 'utf-16le' : start.startsWith('\xFE\xFF') ? 'utf-16be' : start.startsWith('\xEF\xBB\xBF') ? 'utf-8' : named
  try {
    return new TextDecoder(marked).decode(bytes)
  } catch {
    return new TextDecoder().decode(bytes)
  }
}
