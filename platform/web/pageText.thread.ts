/*
 * Turns the HTML of a page into a title and Markdown, served to callers through serveThread. The
 * document is first stripped of what isn't shown and its links are made absolute; then Readability
 * looks for an article, and a copy of the body stands in when that finds too little.
 */
import { Readability } from '@mozilla/readability'
import { parseHTML } from 'linkedom'
import Turndown from 'turndown'

import { serveThread } from '../base/thread.ts'

export interface PageTextInput {
  readonly html: string
  /** What relative links are relative to; empty when unknown. */
  readonly url: string
  readonly maxElements: number
}

export interface PageText {
  readonly title: string
  readonly text: string
}

/** Below this part of a page's text, what was taken for its article is only a piece of a list or an overview. */
const ARTICLE_SHARE = 0.3

/** Pages may leave these out, which the parser doesn't forgive; so all get them anew. */
const FRAME_TAGS = /<!doctype[^>]*>|<\/?(?:html|head|body)\b[^>]*>/gi

type Page = ReturnType<typeof parseHTML>['document']

function convert({ html, url, maxElements }: PageTextInput): PageText {
  const { document } = parseHTML(`<html><head></head><body>${html.replaceAll(FRAME_TAGS, '')}</body></html>`)
  if (document.querySelectorAll('*').length > maxElements) throw new Error('Too many elements')
  for (const element of document.querySelectorAll('script, style, noscript, template, svg, iframe, [hidden], [aria-hidden="true"]')) element.remove()
  // A base tag may itself be relative to the page's address. When neither yields a base, links
  // stay as they were written.
  const base = URL.parse(document.querySelector('base[href]')?.getAttribute('href') ?? '', url)?.href ?? url
  makeAbsolute(document, 'href', base)
  makeAbsolute(document, 'src', base)

  const title = document.querySelector('title')?.textContent?.trim() ?? ''
  // Copied before Readability runs, because its parse changes the document it is given.
  const whole = document.body.cloneNode(true)
  for (const element of whole.querySelectorAll('nav, header, footer, aside, form, button')) element.remove()
  // The serializer hands back the node itself, which spares turning it into HTML and parsing it
  // again.
  const article = new Readability(document, { serializer: (node) => node }).parse()
  // With 1,000 characters in the whole, an article of 200 is below 300, so the whole is used.
  const isArticle = article?.content && lengthOf(article.textContent) >= ARTICLE_SHARE * lengthOf(whole.textContent)
  return { title: article?.title || title, text: toMarkdown(isArticle && article?.content ? article.content : whole) }
}

/**
 * White space isn't counted, so indentation in the source doesn't sway the comparison.
 */
const lengthOf = (text: string | null | undefined): number => text?.replaceAll(/\s+/g, '').length ?? 0

function makeAbsolute(document: Page, attribute: 'href' | 'src', base: string): void {
  for (const element of document.querySelectorAll(`[${attribute}]`)) {
    const target = URL.parse(element.getAttribute(attribute) ?? '', base)
    if (target) element.setAttribute(attribute, target.href)
  }
}

function toMarkdown(node: Turndown.Node): string {
  const service = new Turndown({ headingStyle: 'atx', codeBlockStyle: 'fenced', bulletListMarker: '-', emDelimiter: '*' })
  service.addRule('embedded image', {
    // Images written into the page as data would fill the text with long encoded strings.
    filter: (element) => element.nodeName === 'IMG' && (element.getAttribute('src') ?? '').startsWith('data:'),
    replacement: () => '',
  })
  return service.turndown(node).replaceAll(/\n{3,}/g, '\n\n').trim()
}

export const pageText = serveThread({ convert })
