/*
 * Checks in a browser how Markdown texts are drawn, whole or while they grow, and tests the
 * parser, the mentions and the topic links directly. The drawing tests compare simplified HTML,
 * which the helpers at the top take from the page.
 */
import '../kit/base.css'

import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'

import { GallerySettings } from '../gallery/GallerySettings.tsx'
import { english } from './examples.ts'
import { Markdown, type MarkdownProps } from './Markdown.tsx'
import { mentionParts } from './mentions.ts'
import { createParser } from './parse.ts'
import { topicReference } from './references.ts'

const view = (props: MarkdownProps) => <GallerySettings><Markdown {...props} /></GallerySettings>
/**
 * The class name comes from a CSS module and is generated, so only a part of it is looked for.
 */
const shown = (): Element => document.querySelector('[class*=markdown]') ?? document.body
/** Without what only gives each the direction of its words. */
const blocks = (): Element[] => [...shown().children].map((block) => (block.matches('div[dir]') && block.firstElementChild) || block)
/**
 * Attributes that the cases don't care about are cut out, so that the expected strings hold little
 * more than tags, words and addresses.
 */
const html = (): string => blocks().map(({ outerHTML }) => outerHTML).join('').replaceAll(/ (?:class|id|rel|target|lang|aria-\w+)="[^"]*"/g, '')

test.each([
  ['HTML is dropped', 'a <b onclick="x()">b</b>\n\n<script>x()</script>\n\nc', '<p>a b</p><p>c</p>'],
  ['a link that would run is text', '[a](javascript:x()) [b](file:///etc) [c](https://u:p@b.c)', '<p>a b c</p>'],
  ['a link to the web', '[a](https://b.c/d)', '<p><a href="https://b.c/d">a</a></p>'],
  ['a link defined further down', '[a][b]\n\n[b]: https://b.c/', '<p><a href="https://b.c/">a</a></p>'],
  ['an image that is none is its description', '![a](data:text/html,b)', '<p>a</p>'],
  ['a dense list has no paragraphs', '- a\n- b', '<ul><li>a</li><li>b</li></ul>'],
  ['bold next to Chinese', '**价格：**很低', '<p><strong>价格：</strong>很低</p>'],
  ['bold words in a row', '**甲：**一，**乙：**二', '<p><strong>甲：</strong>一，<strong>乙：</strong>二</p>'],
  ['no bold in code and links', '`**价：**低` [**价：**低](https://b.c/)', '<p><code>**价：**低</code> <a href="https://b.c/">**价：**低</a></p>'],
  ['bold between Latin words as ever', '**a:**b', '<p>**a:**b</p>'],
])('%s', async (_, text, expected) => {
  await render(view({ text }))
  expect(html()).toBe(expected)
})

// Draws the example whole, then again from nothing in small steps, and compares each step with the
// whole.
test('a growing text never shows what it takes back, and leaves alone what is done', async () => {
  const { rerender } = await render(view({ text: english }))
  // Colours come when their code has loaded, which may be at any moment.
  const uncoloured = (): string => html().replaceAll(/<\/?span[^>]*>/g, '')
  const whole = uncoloured()
  // Sums up a block as its tag and first character, such as "P I" for the first paragraph. That
  // much must be right from the moment a block appears, though its text is still growing.
  const tags = (): string[] => blocks().map(({ tagName, textContent }) => `${tagName} ${textContent.slice(0, 1)}`)
  const final = tags()
  await rerender(view({ text: '', settled: false }))
  let first: Element | undefined
  // Steps of three characters make the text stop in the middle of marks, links and table rows as
  // well.
  for (let end = 0; end < english.length; end += 3) {
    await rerender(view({ text: english.slice(0, end), settled: false }))
    // The blocks so far must be the beginning of the final ones. A heading that first showed as a
    // paragraph would fail here.
    expect(final.slice(0, tags().length), `after ${english.slice(end - 20, end)}`).toEqual(tags())
    // No raw marks may be visible. The two stars after a slash are let through because the
    // example's code has a comment that begins with them.
    expect(/.{0,9}(?:(?<!\/)\*\*|\||\[|`).{0,9}/.exec(shown().textContent)).toBe(null)
    first ??= shown().children[1]
    // Both are undefined until there is a second block. After that it must be the very same
    // element, so React may not have built it anew.
    expect(shown().children[1]).toBe(first)
  }
  await rerender(view({ text: english }))
  expect(uncoloured()).toBe(whole)
})

test('a long text is read like its parts', () => {
  // Each footnote mark goes, with the rest of its line. If they stayed, the parser would end by
  // reading the whole text at once, and reading in steps would not be tested.
  const part = english.replaceAll(/\[\^huts\].*/g, '')
  const types = (text: string): string[] => createParser()(text, true).map(({ node }) => node.type)
  // Twenty parts are well beyond the parser's step of 4000 characters, while a single part is
  // below it.
  expect(types(Array.from({ length: 20 }, () => part).join('\n'))).toEqual(Array.from({ length: 20 }, () => types(part)).flat())
})

test('footnotes are counted as they are referred to, each place with a way back', async () => {
  // The note y is defined first, but x is referred to first and so becomes number 1. As x has two
  // references, its note has two ways back, the second labelled 1-2 although the mark in the text
  // shows just 1.
  await render(view({ text: 'a[^x] b[^y]\n\nc[^x]\n\n[^y]: Why\n\n[^x]: Ex' }))
  const links = [...document.querySelectorAll('a')].map((link) => [link.textContent, link.ariaLabel, document.querySelector(link.getAttribute('href') ?? '')?.textContent])
  expect(links).toEqual([
    ['1', null, 'Ex↩↩'], ['2', null, 'Why↩'], ['1', null, 'Ex↩↩'],
    ['↩', 'Back to reference 1', '1'], ['↩', 'Back to reference 1-2', '1'], ['↩', 'Back to reference 2', '2'],
  ])
})

test('code is coloured by its language', async () => {
  await render(view({ text: '```js\nconst a = 1\n```' }))
  // The languages are loaded on first use, so this waits until the colours are there.
  await expect.element(page.getByText('const', { exact: true })).toHaveAttribute('data-code', 'hljs-keyword')
  expect(document.querySelector('pre')?.textContent).toBe('const a = 1')
})

test.each([
  ['@Ann Lee and @Ann', ['@Ann Lee', '@Ann']],
  ['(@Ann) ann@Ann.org @Anna', ['@Ann']],
  ['你好，@Ann，@Ann。', ['@Ann', '@Ann']],
  ['@a.c @abc', ['@a.c']],
])('mentions in "%s"', (text, mentions) => {
  const parts = mentionParts(text, ['Ann', 'Ann Lee', 'a.c', ''])
  expect(parts.filter(({ mention }) => mention).map((part) => part.text)).toEqual(mentions)
  // Joined again, the parts have to give the text back without a gap.
  expect(parts.map((part) => part.text).join('')).toBe(text)
})

test.each([
  ['veskbot://topic/a%20b?message=c', { conversationId: 'a b', messageId: 'c' }],
  ['veskbot://topic/a?message=', { conversationId: 'a', messageId: undefined }],
  ['veskbot://topic/', undefined],
  ['veskbot://topic/%E0%A4%A', undefined],
  ['veskbot://topics/a', undefined],
])('the topic of %s', (href, target) => {
  // An empty message counts as none, while an empty topic or a broken percent escape makes the
  // whole link invalid, without an error being thrown.
  expect(topicReference(href)).toEqual(target)
})
