/*
 * Runs the same searches with ripgrep and without it, so both ways must give the same hits in the
 * same order. The files are written once and shared by all tests; what differs between the two
 * rounds is the flag that the mocked findRipgrep reads at each call.
 */
import { mkdir, mkdtemp, open, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'

import { findFiles, searchText } from './search.ts'

/**
 * vi.mock is moved above the imports, so the flag that its factory uses has to be hoisted too.
 */
const installed = vi.hoisted(() => ({ ripgrep: true }))
vi.mock(import('./ripgrep.ts'), async (load) => {
  const actual = await load()
  return { ...actual, findRipgrep: async () => (installed.ripgrep ? actual.findRipgrep() : undefined) }
})

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'search-'))
  // "two" in .git must never be found, .env shows that hidden files are searched, and big.ts has a
  // line that must be cut to 500 characters.
  const files = { 'a.ts': 'one\r\nTwo (2\n', 'src/b.ts': 'two\n', 'src/c.md': 'Two\n', '.git/d.ts': 'two', 'src/.env': '你好\n', 'big.ts': `two${'x'.repeat(5000)}\n` }
  for (const [name, content] of Object.entries(files)) {
    await mkdir(dirname(join(folder, name)), { recursive: true })
    await writeFile(join(folder, name), content)
  }
})
afterAll(() => rm(folder, { recursive: true }))

const options = () => ({
  folder, limit: 100, accepts: async () => true, open: (name: string) => open(join(folder, name)), signal: new AbortController().signal,
})

describe.each([true, false])('with ripgrep %s', (hasRipgrep) => {
  beforeAll(() => {
    installed.ripgrep = hasRipgrep
  })

  test.each([
    ['*.TS', ['a.ts', 'big.ts', 'src/b.ts']],
    ['src/*.ts', ['src/b.ts']],
    ['c.', ['src/c.md']],
    ['env', ['src/.env']],
    ['nothing', []],
  ])('finds files by %s', async (pattern, files) => {
    expect((await findFiles(pattern, options())).hits).toEqual(files)
  })

  test('finds lines, in order and shortened', async () => {
    const { hits } = await searchText({ query: '^two' }, options())
    expect(hits.map(({ file, line }) => `${file}:${line}`)).toEqual(['a.ts:2', 'big.ts:1', 'src/b.ts:1', 'src/c.md:1'])
    expect(hits.map(({ text }) => text.length <= 500)).not.toContain(false)
    const files = async (query: Parameters<typeof searchText>[0]) => (await searchText(query, options())).hits.map(({ file }) => file)
    // Only src/b.ts has it in small letters at the end of a line; without caseSensitive, "Two"
    // would count as well.
    expect(await files({ query: 'two$', caseSensitive: true })).toEqual(['src/b.ts'])
    expect(await files({ query: 'two', include: '*.md' })).toEqual(['src/c.md'])
    // This is no valid regular expression, yet it is found as plain text.
    expect(await files({ query: '(2' })).toEqual(['a.ts'])
    expect(await files({ query: '你' })).toEqual(['src/.env'])
  })

  test('searches one file, and shows no more than it may', async () => {
    await using file = await open(join(folder, 'a.ts'))
    expect((await searchText({ query: 'two' }, { ...options(), file: { name: 'a.ts', fd: file.fd } })).hits).toEqual([{ file: 'a.ts', line: 2, text: 'Two (2' }])
    // With a.ts refused, the single hit allowed is the next file in order, and truncated tells
    // that there was more.
    const few = await searchText({ query: 'two' }, { ...options(), limit: 1, accepts: async (name) => name !== 'a.ts' })
    expect(few).toMatchObject({ hits: [{ file: 'big.ts' }], truncated: 'results' })
  })

  test('shows what is in the files that may be opened, not what stood in their places during the search', async () => {
    const isThere = async (name: string) => (name === 'src/b.ts' ? open(join(folder, 'a.ts')) : Promise.reject(new Error('Closed')))
    expect((await searchText({ query: 'two' }, { ...options(), open: isThere })).hits).toEqual([{ file: 'src/b.ts', line: 2, text: 'Two (2' }])
  })
})
