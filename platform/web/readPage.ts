import { ExecError } from '../base/execError.ts'
import { Thread } from '../base/thread.ts'
import type { PageText, pageText } from './pageText.thread.ts'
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

/** Done by a thread, since a large page takes seconds. */
export async function htmlToText(
  html: string,
  { url = '', maxElements, signal }: { readonly url?: string; readonly maxElements: number; readonly signal: AbortSignal },
): Promise<PageText> {
  await using thread = new Thread<typeof pageText>(new URL('pageText.thread.ts', import.meta.url), { limits: { maxOldGenerationSizeMb: 1024 } })
  try {
    return await thread.call('convert', { html, url, maxElements }, AbortSignal.any([signal, AbortSignal.timeout(CONVERSION_MS)]))
  } catch {
    signal.throwIfAborted()
    throw new ExecError('web_failed', 'html_failed')
  }
}

/** By the byte order mark, the header, or what the page says of itself, in this order. */
function textOf({ bytes, charset }: WebDocument): string {
  const start = bytes.subarray(0, 2048).toString('latin1')
  const named = charset ?? /<meta[^>]+charset\s*=\s*["']?([\w:.-]+)/i.exec(start)?.[1] ?? 'utf-8'
  const marked = Object.entries({ '\xFF\xFE': 'utf-16le', '\xFE\xFF': 'utf-16be', '\xEF\xBB\xBF': 'utf-8' }).find(([mark]) => start.startsWith(mark))
  try {
    return new TextDecoder(marked?.[1] ?? named).decode(bytes)
  } catch {
    return new TextDecoder().decode(bytes)
  }
}
