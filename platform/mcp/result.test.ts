/*
 * Follows a tool's result from the server's answer to what a model reads: turning entries into
 * blocks, guarding the text's size, and keeping a bounded raw result for details. The limits are
 * tested at their exact edges, and expected sizes are mostly computed from the input, so they hold
 * when the samples change.
 */
import { expect, test } from 'vitest'

import { boundMcpResult, summarizeStructuredContent, uniqueBoundedKeys } from './boundResult.ts'
import { guardMcpOutput, type McpOutputGuardOptions } from './outputGuard.ts'
import { type McpBlock, resolveMcpResultContent } from './resultContent.ts'
import { bytesOf, linesOf } from './truncateHead.ts'

const text = (value: string): McpBlock => ({ type: 'text', text: value })
const image = (mimeType = 'image/png'): McpBlock => ({ type: 'image', data: 'AA==', mimeType })

// Each row gives a name, the blocks, the options and the expected blocks. A blank picture type
// becomes 'image/png', the suffix and footer both join the last text, and with the guard off a
// limit of one line has no effect on two.
test.each<[string, McpBlock[], McpOutputGuardOptions, McpBlock[]]>([
  ['nothing', [], {}, [text('(empty result)')]],
  ['nothing, with words for that', [], { emptyTextFallback: 'none' }, [text('none')]],
  ['only a picture, with words for that', [image()], { emptyTextFallback: 'none' }, [text('none'), image()]],
  ['a picture of no kind', [image('  ')], {}, [image()]],
  ['affixes', [text('a'), image(), text('b')], { prefix: '<', suffix: '>', footer: '!' }, [text('<a'), image(), text('b>!')]],
  ['affixes around a picture', [image()], { prefix: '<' }, [text('<'), image()]],
  ['much, unguarded', [text('a\nb')], { enabled: false, maxLines: 1 }, [text('a\nb')]],
])('a result within its limits stays as it is: %s', async (_, blocks, options, expected) => {
  // Also shows that neither an outputGuard nor an mcpResult is there when nothing was cut and no
  // raw result was given.
  expect(await guardMcpOutput(blocks, options)).toEqual({ content: expected })
})

test('a long result keeps its beginning and all pictures, and stays within both limits with its notice', async () => {
  const lines = Array.from({ length: 100 }, (_, index) => `line ${index}`).join('\n')
  // The first two cases run into the line and the byte limit. The third is one line of 2000 bytes,
  // since 'é' takes two, so part of a line has to be kept.
  for (const [content, limits, reason] of [
    [lines, { maxLines: 10, maxBytes: 10_000 }, 'Truncated: showing 7 of 100 lines (10 line limit)'],
    [lines, { maxLines: 1000, maxBytes: 400 }, 'lines shown (400 B limit)'],
    ['é'.repeat(1000), { maxLines: 10, maxBytes: 401 }, 'First line exceeds 401 B limit'],
  ] as const) {
    const { content: [first, ...rest], outputGuard } = await guardMcpOutput([text(content), image()], limits)
    const returned = first?.type === 'text' ? first.text : ''
    expect(returned).toContain(reason)
    expect(returned.startsWith(content.slice(0, 20))).toBe(true)
    // This character would appear if the cut went through the bytes of an 'é'.
    expect(returned).not.toContain('\uFFFD')
    expect(bytesOf(returned)).toBeLessThanOrEqual(limits.maxBytes)
    // Of 10 lines, 7 go to the text, then come an empty line and the notice, 9 in all.
    expect(linesOf(returned)).toBeLessThan(limits.maxLines)
    expect(rest).toEqual([image()])
    // The picture adds nothing to the original bytes; it is counted on its own.
    expect(outputGuard).toMatchObject({ originalBytes: bytesOf(content), returnedBytes: bytesOf(returned), imageBlocksPassedThrough: 1 })
  }
})

test('a raw result that is too large is kept as a summary, or as little as there is room for', async () => {
  const raw = { content: [{ type: 'text', text: 'a'.repeat(500) }], isError: true, structuredContent: null, extra: 5 }
  // Length and bytes are the same here, because the sample is plain ASCII.
  const size = JSON.stringify(raw).length
  // A result of exactly the limit fits and comes back as the same object, not as a copy. One byte
  // less gives the summary.
  expect(await boundMcpResult(raw, size)).toBe(raw)
  expect(await boundMcpResult(raw, size - 1)).toMatchObject({
    omitted: true, isError: true, contentBlocks: 1, contentSummary: [{ type: 'text', bytes: 500, lines: 1 }], rawResultBytes: size,
    structuredContent: { type: 'null' }, extraFields: [{ key: 'extra', type: 'number', estimatedBytes: 1 }],
  })
  expect(await boundMcpResult(raw, 50)).toEqual({ omitted: true, rawResultBytes: size })
  // `{"omitted":true}` is exactly 16 bytes long, so with 15 there is room for nothing and the
  // result is undefined.
  expect(await boundMcpResult(raw, 16)).toEqual({ omitted: true })
  expect(await boundMcpResult(raw, 15)).toBeUndefined()

  // The 30 fields of 400 bytes come to 12,000, far beyond the 4096 allowed together, while the one
  // of 600 is too long by itself and is replaced by a description.
  const fields = { small: 1, long: 'a'.repeat(600), ...Object.fromEntries(Array.from({ length: 30 }, (_, index) => [`f${index}`, 'b'.repeat(400)])) }
  const { preservedFields, summary } = summarizeStructuredContent(fields)
  expect(preservedFields).toMatchObject({ small: 1, long: { type: 'string', estimatedBytes: 600 }, f0: 'b'.repeat(400) })
  expect(JSON.stringify(preservedFields).length).toBeLessThanOrEqual(4096)
  expect(summary).toMatchObject({ keyCount: 32 })
  const key = 'k'.repeat(130)
  // Both keys end up at 120 bytes: 117 and the three of the ellipsis, or 118 and the two of '~2'.
  // The number keeps keys apart that begin alike.
  expect(uniqueBoundedKeys([key, `${key}2`])).toEqual([`${'k'.repeat(117)}…`, `${'k'.repeat(118)}~2`])
})

test('all that a server may answer becomes text or pictures, without data that nobody can read', () => {
  // Kept in a variable because the call below changes this very object.
  const binary = { uri: 'file:///a', blob: 'AAAA' }
  const content = [
    { type: 'text', text: 'a' }, { type: 'image', data: 'AA==' }, { type: 'resource', resource: binary }, { type: 'resource', resource: { uri: 'b', text: 'c' } },
    { type: 'resource_link', uri: 'd' }, { type: 'audio', data: 'AAAA', mimeType: 'audio/wav' }, { type: 'new' },
  ]
  expect(resolveMcpResultContent({ content, structuredContent: { e: 1 } })).toEqual([
    text('a'), image(), text('[Resource: file:///a]\nBinary content omitted: not materialized\nMIME type: application/octet-stream'), text('[Resource: b]\nc'),
    text('[Resource Link: d]\nURI: d'), text('[Audio content: audio/wav]'), text('{"type":"new"}'), text('structuredContent:\n{\n  "e": 1\n}'),
  ])
  expect(binary).not.toHaveProperty('blob')
  // The label is left out when structured content is all there is.
  expect(resolveMcpResultContent({ structuredContent: 1 })).toEqual([text('1')])
})
