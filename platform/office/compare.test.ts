/*
 * Builds small documents in memory, reads or compares them and checks the plain results. The cases
 * also pin down the order of the changes and which cells, sheets or slides stay unreported.
 */
import { expect, test } from 'vitest'

import { compareOffice } from './compare.ts'
import { readBlocks, readSheets, readSlides } from './documents.ts'
import { presentation, wordDocument, workbook } from './exampleDocument.ts'

// The example paragraphs carry a deleted run reading "gone", so this also fails if tracked
// deletions leak into the text.
test('what is written in a document is read without its looks', () => {
  expect(readBlocks(wordDocument('# 标题', 'a &amp; b', ['x', 'y']))).toEqual([
    { type: 'heading', text: '标题', level: 1 }, { type: 'paragraph', text: 'a & b' }, { type: 'table', rows: [['x', 'y']] },
  ])
  expect(readSheets(workbook({ One: [['a', 1], [], ['=A1*2']] }))).toEqual([
    { name: 'One', rows: [['a', 1], [], [{ formula: 'A1*2', cachedValue: 42 }]] },
  ])
  expect(readSlides(presentation(['Begin', 'Here'])).map(({ objects }) => objects.map(({ text, isTitle }) => [text, isTitle]))).toEqual([[['Begin', true], ['Here', false]]])
})

// Expected rows are kind, name, area, before and after. In the xlsx case "a" slips from row 1 to
// row 2 unreported, while "b" is named by its new row, hence B3:C3.
test.each([
  ['docx', wordDocument('One', 'Two', ['x']), wordDocument('One', '2', 'More', ['y']), [
    ['paragraph', null, null, 'Two', '2'], ['paragraph', null, null, null, 'More'], ['table', null, null, 'x', 'y'],
  ]],
  ['docx', undefined, wordDocument('One'), [['paragraph', null, null, null, 'One']]],
  ['xlsx', workbook({ A: [['a', 1, 2], ['b', 3, 4]], Old: [] }), workbook({ A: [['new'], ['a', 1, 2], ['b', 5, 6]], B: [] }), [
    ['cell_range', 'A', 'A1', null, 'new'], ['cell_range', 'A', 'B3:C3', '3\t4', '5\t6'], ['sheet', 'B', null, null, 'B'], ['sheet', 'Old', null, 'Old', null],
  ]],
  ['pptx', presentation(['Begin', 'Here']), presentation(['Begin', 'There'], ['End', 'Bye']), [
    ['shape', 'Shape 3', null, 'Here', 'There'], ['slide', 'End', null, null, 'End\nBye'],
  ]],
] as const)('two versions of a %s are compared object by object', (format, before, after, changes) => {
  const found = compareOffice(format, before, after)
  expect(found.map(({ kind, name, area, before: was, after: is }) => [kind, name, area, was, is])).toEqual(changes)
})

test('an archive that would fill the memory is not read', () => {
  const bytes = wordDocument('One')
  // The size that the directory names for its first entry.
  const entry = bytes.indexOf(Buffer.from('504b0102', 'hex'))
  // The uncompressed size lies 24 bytes into a central directory header. Claiming 2 GiB while the
  // data stays tiny shows that the claim alone is enough to be refused.
  bytes.writeUInt32LE(2 ** 31, entry + 24)
  expect(() => readBlocks(bytes)).toThrow('office_too_large')
})
