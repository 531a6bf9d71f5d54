/*
 * Turns search results, pages and failures into text for a model. A long page is handed out in
 * parts, and each part names the offset for the next call, so nothing has to be kept here between
 * calls.
 */
import { ExecError, type ExecReason } from '#platform/base/execError.ts'
import type { WebPage } from '#platform/web/readPage.ts'
import type { SearchResult } from '#platform/web/search.ts'

/**
 * Partial, since a reason may have no words of its own; failed then falls back to a general
 * sentence, as it does for errors of another class.
 */
const reasons: Partial<Record<ExecReason, string>> = {
  dns_failed: 'there is no such site, or the computer is offline',
  connection_failed: 'the site could not be reached',
  tls_failed: 'the site\'s certificate is not valid',
  http_status: 'the site refused the request',
  timeout: 'the site took too long',
  redirect_limit: 'the site sent the request in circles',
  unsupported_content_type: 'it is no page or text',
  unsupported_url: 'only public http and https addresses can be read',
  private_address: 'it leads into a private network',
  domain_denied: 'it leads to a site that may not be read here',
}

/** What a model reads of the web. */
export const web = {
  results: (results: readonly SearchResult[]): string => results.map(({ title, url, snippet }, index) => `${index + 1}. ${title}\n${url}\n${snippet}`.trimEnd()).join('\n\n'),
  nothing: 'Nothing was found. Try other words.',
  notChosen: 'The person has chosen a search provider that is not ready: its key is missing, or they have not agreed yet that searches go there. They can do both in the settings under models. Go on without searching, or tell them.',
  // The filter at the end drops false alone: dropping every empty value would also take away the
  // blank line before the text.
  page: ({ url, title, text, truncated }: WebPage, offset: number, limit: number): string => {
    // With 2,500 characters, offset 1,000 and limit 1,000 the part ends at 2,000, and the model is
    // told to read on there. From 2,000 it gets the last 500, and only then can truncated add that
    // the page itself was longer.
    const part = text.slice(offset, offset + limit)
    const next = offset + part.length
    return [
      title && `# ${title}`,
      `Address: ${url}`,
      '',
      part || '[No text here]',
      next < text.length ? `[There is more: read on with offset ${next}.]` : truncated && '[The page is longer than can be read.]',
    ].filter((line) => line !== false).join('\n')
  },
  failed: (error: unknown): string => {
    const reason = error instanceof ExecError ? error.reason : undefined
    return `This could not be read: ${(reason && reasons[reason]) ?? 'the answer could not be understood'}.`
  },
}
