/*
 * Checks how parseSkillFile parts front matter from body, and what it makes of loosely written
 * lines.
 */
import { expect, it } from 'vitest'

import { parseSkillFile } from './skillFile.ts'

const read = (text: string) => {
  const { fields, metadata, ...rest } = parseSkillFile(text)
  return { ...rest, fields: Object.fromEntries(fields), metadata: Object.fromEntries(metadata) }
}
const empty = { fields: {}, metadata: {}, sourceFields: [] }

// A blank after the opening dashes turns the whole text into body, while the closing line may go
// on after its dashes, as in "--- end".
it.each([
  ['no front matter', '--- \nname: a\n---\nBody', { ...empty, body: '--- \nname: a\n---\nBody', frontMatter: false }],
  ['an empty one', '---\n---\n\nBody', { ...empty, body: 'Body', frontMatter: true }],
  ['Windows line ends', '\uFEFF---\r\nname: a\r\n--- end\r\n\r\nBody\r\n', { ...empty, fields: { name: 'a' }, body: 'Body\n', frontMatter: true }],
])('reads a file with %s', (_, text, file) => {
  expect(read(text)).toEqual(file)
})

// `name:` without a value opens a section that is thrown away, so the key below it is lost. `"d" #
// e` doesn't end in a quote, so the comment is cut and the quotes stay.
it('reads quotes, comments, blocks and sections, and passes over the rest', () => {
  const text = `---
# comment
name:
  name: dropped
description: >
  Writes
  reports
allowed-tools: 'it''s' 
license: "a\\tb"
plain: c# stays # goes
quoted: "d" # e
- item
metadata:
  veskbot-name: |
    Two
    lines
---
`
  expect(read(text)).toEqual({
    fields: { description: 'Writes reports', 'allowed-tools': "it's", license: 'a\tb', plain: 'c# stays', quoted: '"d"' },
    metadata: { 'veskbot-name': 'Two\nlines' },
    body: '',
    frontMatter: true,
    sourceFields: ['allowed-tools'],
  })
})
