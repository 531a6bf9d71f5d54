/*
 * Pins down how Markdown becomes one plain line and where a first sentence ends.
 */
import { expect, test } from 'vitest'

import { firstSentence, messagePreview } from './preview.ts'

// Length is counted in code points: 120 emoji stay whole, while 121 become 119 and an ellipsis,
// which makes 120 again.
test.each([
  ['## Plan\n```sh\nnpm start\n```\n- a **bold** word', 'Plan npm start a bold word'],
  ['> 1. see [the page](https://a.b/c) and ![](x.png)`it`', '1. see the page and it'],
  ['snake_case_word and _said_ so, ~~not~~ 2 * 3 * 4', 'snake_case_word and said so, not 2 * 3 * 4'],
  ['```one line```', ''],
  ['😀'.repeat(120), '😀'.repeat(120)],
  ['😀'.repeat(121), `${'😀'.repeat(119)}…`],
])('%j as a line', (markdown, line) => expect(messagePreview(markdown)).toBe(line))

test.each([
  ['The file a.txt is gone. Try again.', 'The file a.txt is gone'],
  ['无法连接。请重试。', '无法连接'],
  ['No end', 'No end'],
])('the first sentence of %j', (text, sentence) => expect(firstSentence(text)).toBe(sentence))
