/*
 * Runs checkDelivery against real files in a temporary folder, one acceptance check per row. The
 * setup writes the documents and a link that leads out of the folder, and all rows share them and
 * a single office instance. The rows only read, so their order doesn't matter.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'

import type { Acceptance, Deliverable } from '#contract/skills/delivery.ts'
import { wordDocument, workbook } from '#platform/office/exampleDocument.ts'
import { openOffice } from '#platform/office/office.ts'

import { checkDelivery } from './checkDelivery.ts'

const office = openOffice()
let folder: string
// The callback runs after the module has been evaluated, which is why it can use the report that
// is declared further down. The sheet's header is written escaped, as "R&amp;D", and a row below
// expects it to be found as "R&D".
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'delivery-'))
  await mkdir(join(folder, 'out'))
  await Promise.all([
    writeFile(join(folder, 'report.md'), report),
    writeFile(join(folder, 'empty.md'), ''),
    writeFile(join(folder, 'review.md'), 'Verdict: PASS\n\nSeen again: **Verdict: FAIL**\n- No date\n- Wrong sum\n'),
    writeFile(join(folder, 'text.docx'), wordDocument('# Outlook', 'Fine')),
    writeFile(join(folder, 'sums.xlsx'), workbook({ Sums: [['Month', 'R&amp;D'], ['May', 3]] }, { hasChart: true })),
    writeFile(join(folder, 'broken.docx'), 'no archive'),
    symlink(tmpdir(), join(folder, 'away')),
  ])
})
// The office is closed before its documents go. Removing the folder deletes the link in it, not
// the directory that the link points to.
afterAll(async () => {
  await office[Symbol.asyncDispose]()
  await rm(folder, { recursive: true })
})

/**
 * Several rows depend on details here: "1. Facts" carries a number, the "#" line inside the fence
 * must not count as a heading, [3] has no entry in the list, and entry [2] lacks a mark like [M].
 * Changing one of them changes what those rows expect.
 */
const report = `# Tides
## 1. Facts
The sea rises twice [1], in spring more [3].
\`\`\`
# No heading
\`\`\`
## Opinion
None.

| Day | Height |
|-----|--------|
| 1   | 2 m    |

## References
[1] Sea A. Tides[M]. Harbour: Press, 2020.
[2] Moon B. Pull. 2021.
`

// A row holds its title, the path, the check, the expected part of the result and, where needed,
// the sections that the file must have. The two minCitations rows stand on either side of the
// limit: the report lists two sources, so a minimum of 2 passes and 3 fails.
test.for<[string, string, Partial<Acceptance>, object, string[]?]>([
  ['a file that is there', 'report.md', { check: 'exists' }, { status: 'pass' }],
  ['none', 'none.md', { check: 'exists' }, { status: 'fail', reason: 'missing_file' }],
  ['one in the wrong folder', 'out/report.md', { check: 'exists' }, { reason: 'wrong_location' }],
  ['an empty one', 'empty.md', { check: 'exists' }, { reason: 'empty_file' }],
  ['one outside, behind a link', 'away/x.md', { check: 'exists' }, { reason: 'unreadable' }],
  ['one that is no document', 'broken.docx', { check: 'sections' }, { reason: 'unreadable' }, ['A']],
  ['its sections, whatever their numbers', 'report.md', { check: 'sections' }, { reason: 'missing_sections', missing: ['No heading'] }, ['Facts', 'No heading']],
  ['sections with a source', 'report.md', { check: 'sectionsSourced' }, { reason: 'section_unsourced', missing: ['Opinion'] }, ['Facts', 'Opinion']],
  ['sources that the text refers to', 'report.md', { check: 'citations' }, { reason: 'unresolved_citations', missing: ['[3]'] }],
  ['enough sources', 'report.md', { check: 'minCitations', min: 2 }, { status: 'pass' }],
  ['more sources than there are', 'report.md', { check: 'minCitations', min: 3 }, { reason: 'too_few_citations' }],
  ['the form of its sources', 'report.md', { check: 'gbt7714' }, { reason: 'invalid_citation_format', missing: ['[2]'] }],
  ['the columns of a table', 'report.md', { check: 'tableColumns', columns: ['day', 'Wind'] }, { reason: 'missing_columns', missing: ['Wind'] }],
  ['a verdict with what fails', 'review.md', { check: 'verdict' }, { status: 'pass', verdict: { verdict: 'fail', failures: ['No date', 'Wrong sum'] } }],
  ['a verdict that is not there', 'report.md', { check: 'verdict' }, { reason: 'verdict_missing' }],
  ['headings of a text document', 'text.docx', { check: 'sections' }, { status: 'pass' }, ['Outlook']],
  ['columns of a sheet', 'sums.xlsx', { check: 'tableColumns', columns: ['Month', 'R&D'] }, { status: 'pass' }],
  ['a chart', 'sums.xlsx', { check: 'hasChart' }, { status: 'pass' }],
  ['no chart', 'text.docx', { check: 'hasChart' }, { reason: 'no_chart' }],
  ['what a person judges', 'report.md', { check: 'manual', text: 'Good' }, { status: 'manual', reason: 'needs_human' }],
])('a delivery is checked for %s', async ([, path, check, expected, sections]) => {
  const deliverable: Deliverable = { id: 'file', path, kind: 'any', ...(sections && { sections }) }
  // The row's check is spread last and so replaces the default one.
  const acceptance: Acceptance = { id: 'check', check: 'exists', deliverable: 'file', ...check }
  // The match is partial within the item, so a row that gives only a reason doesn't pin the
  // status. The array must still hold exactly one item.
  expect(await checkDelivery(office, folder, { deliverables: [deliverable], acceptance: [acceptance] })).toMatchObject([expected])
})
