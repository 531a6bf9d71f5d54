/*
 * Runs the Git name, commit title and request schemas against texts on both sides of their limits.
 * The first test goes through lists of accepted and refused strings; the second parses whole
 * requests whose parts must fit each other.
 */
import { expect, test } from 'vitest'

import { GitOidSchema, GitRefNameSchema } from './git.ts'
import { ChangesHistoryMethods } from './historyMethods.ts'
import { ChangesWriteMethods, GeneratedCommitMessageSchema } from './writeMethods.ts'

const conversationKey = `dm:${crypto.randomUUID()}`
const oid = 'a'.repeat(40)

// The title cases fix both the limit and its unit: `feat: ` with 66 emoji is 72 code points,
// though 138 UTF-16 units, and passes; with 67 letters it is 73 and fails.
test.each([
  [GitRefNameSchema, ['feature/x-1', '_a.b', 'HEADS', 'a'.repeat(200)], [
    '', 'HEAD', 'veskbot/x', '-a', '.a', 'a..b', 'a//b', 'a/', 'a/.b', 'a/b.', 'a.lock', 'a.lock/b', 'a b', 'é', 'a'.repeat(201),
  ]],
  [GitOidSchema, [oid, 'b'.repeat(64)], ['a'.repeat(41), 'a'.repeat(63), 'A'.repeat(40)]],
  [GeneratedCommitMessageSchema, ['fix(a b)!: mend', `feat: ${'😀'.repeat(66)}`, 'docs: a\n\nwhy\n'], [
    `feat: ${'a'.repeat(67)}`, ' fix: a', 'fix: a ', 'mend: a', 'fix:a', 'fix((a)): b', 'fix: a\r\nb', 'fix: ',
  ]],
])('names and titles are as Git and its readers take them', (schema, accepted, refused) => {
  // Comparing the filtered list with an empty one makes a failure print the very strings that were
  // misjudged.
  expect(accepted.filter((text) => !schema.safeParse(text).success)).toEqual([])
  expect(refused.filter((text) => schema.safeParse(text).success)).toEqual([])
})

test('requests that contradict themselves are refused', () => {
  const commit = ChangesWriteMethods['changes.commit'].params
  const refs = ChangesHistoryMethods['changes.refs'].params
  const target = { conversationKey }
  expect(commit.safeParse({ ...target, paths: ['a'], message: ` ${'a'.repeat(10_000)} ` }).success).toBe(true)
  expect(refs.safeParse({ ...target, kind: 'tag', after: 'refs/tags/a' }).success).toBe(true)
  const refused = [
    commit.safeParse({ ...target, paths: [], message: 'a' }),
    commit.safeParse({ ...target, paths: Array(5001).fill('a'), message: 'a' }),
    commit.safeParse({ ...target, paths: ['a'], message: ' \n' }),
    commit.safeParse({ conversationKey: `group:${crypto.randomUUID()}`, topicId: crypto.randomUUID(), paths: ['a'], message: 'a' }),
    refs.safeParse({ ...target, kind: 'tag', after: 'refs/heads/a' }),
  ]
  // Results stand in the order of the requests above, so the position of a `true` tells which was
  // let through.
  expect(refused.map(({ success }) => success)).toEqual([false, false, false, false, false])
})
