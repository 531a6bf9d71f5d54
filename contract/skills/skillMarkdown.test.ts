/*
 * Checks that a rendered skill parses back unchanged, and that bad files and fields give exactly
 * the listed issues, in that order.
 */
import { expect, test } from 'vitest'

import { parseSkillMarkdown, renderSkillMarkdown, type SkillFields, validateSkillFields } from './skillMarkdown.ts'

const skill = { name: 'Weekly report', description: 'Writes it', body: '# Steps\n\n1. Read\n', params: [] }

// The default `a #tag "x"` has a blank before "#", so the last case covers parameters whose JSON
// is encoded twice.
test.each<[string, Partial<SkillFields>]>([
  ['plain', {}],
  ['with signs that mean something to readers', { name: '"quoted": #1', description: "- it's [a] list # not a comment" }],
  ['named like a value', { name: 'true', description: '> 3' }],
  ['with parameters', { params: [{ name: '主题', description: 'What for', default: 'a #tag "x"' }] }],
])('a skill %s reads back as it was written', (_, change) => {
  const document = { ...skill, ...change }
  expect(parseSkillMarkdown(renderSkillMarkdown(document))).toEqual({ success: true, document })
})

test('a description is written on one line', () => {
  expect(renderSkillMarkdown({ ...skill, description: 'One\n\n  two' })).toContain('\ndescription: One two\n---\n')
})

// `<name>` is read as empty and so counts as missing. `[{]` fails in JSON.parse, and its issue
// comes first because validation starts with it as already found.
test.each([
  ['no front matter at all', '# Steps', ['front_matter']],
  ['what a template left open', '---\nname: <name>\ndescription: Does it\n---\nBody', ['name_missing']],
  ['broken parameters and no body', '---\nname: a\ndescription: b\nmetadata:\n  veskbot-params: [{]\n---\n', ['params_invalid', 'body_missing']],
])('a text with %s is refused', (_, text, issues) => {
  expect(parseSkillMarkdown(text)).toEqual({ success: false, issues })
})

// Three spaces pass the schema's minimum of one, so a blank body needs a check of its own. The
// 100,000 signs take 3 bytes each: 300,000 against a limit of 262,144.
test.each<[Partial<SkillFields>, string[]]>([
  [{ body: '   ' }, ['body_missing']],
  [{ body: '字'.repeat(100_000) }, ['body_too_large']],
  [{ body: 'a\0' }, ['body_invalid']],
  [{ name: 'a'.repeat(81), description: 'a\tb' }, ['name_too_long', 'description_invalid']],
  [{ name: ' ', params: [{ name: 'a' }, { name: 'a' }] }, ['name_missing', 'params_invalid']],
  [{ params: [{ name: 'constructor' }] }, ['params_invalid']],
])('%j names what is wrong', (change, issues) => {
  expect(validateSkillFields({ ...skill, ...change })).toEqual({ success: false, issues })
})
