/*
 * Checks delivered files against their acceptance list and returns one result per item, in the
 * same order. Every deliverable is first located and read once into blocks, or gets a fault that
 * says why it can't be. Each item is then judged on that shared result by headings, tables,
 * sources, a chart or a verdict. Text is compared in a normalised form, so that case, spacing,
 * punctuation and heading numbers don't decide.
 */
import { readdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

import { CitationSectionNameSchema, type DeliveryItem, type ReportVerdict } from '#contract/receipts/delivery.ts'
import type { Acceptance, Deliverable } from '#contract/skills/delivery.ts'
import { isInside } from '#platform/base/isInside.ts'
import { realTarget } from '#platform/base/realTarget.ts'
import { unlessMissing } from '#platform/base/systemError.ts'
import { openFile } from '#platform/files/openFile.ts'
import type { openOffice } from '#platform/office/office.ts'

import { type Block, readDocument, type ReadDocument } from './readDocument.ts'

type Office = ReturnType<typeof openOffice>
type Reason = NonNullable<DeliveryItem['reason']>
type Finding = Pick<DeliveryItem, 'missing' | 'referenceIssues' | 'verdict' | 'location'> & { readonly reason: Reason }
/**
 * Undefined means that a check is passed. An outcome without a reason passes too, but carries
 * details such as a verdict.
 */
type Outcome = Partial<Finding> | undefined

const MAX_FILE = 64 * 1024 * 1024
const MAX_NAMED = 10
const MAX_NAME = 200

/**
 * These names are looked up with the result of titleKey, so one can only match if it is written in
 * that form: lower case, without spaces or punctuation.
 */
const sourceHeadings: ReadonlySet<string> = new Set(CitationSectionNameSchema.options)

/** Looks into the files that a piece of work left behind. What only a person can judge is left to them. */
export async function checkDelivery(office: Office, folder: string, { deliverables, acceptance }: { readonly deliverables: readonly Deliverable[]; readonly acceptance: readonly Acceptance[] }): Promise<DeliveryItem[]> {
  const files = new Map(await Promise.all(deliverables.map(async (deliverable) => [deliverable.id, await lookInto(office, folder, deliverable)] as const)))
  return acceptance.map((item) => {
    const file = files.get(item.deliverable ?? '')
    const told = { id: item.id, check: item.check, deliverable: file?.deliverable.path ?? null, text: item.text ?? null }
    // This comes before the look at the file, so a manual item stays manual even when its file is
    // missing.
    if (item.check === 'manual') return { ...told, status: 'manual', reason: 'needs_human', missing: [] }
    const finding = file ? judge(item, file) : { reason: 'missing_file' as const }
    // The finding is spread last to replace the empty defaults. A verdict of "fail" still passes
    // here, because the check only asks that a verdict is there.
    return { ...told, status: finding?.reason ? 'fail' : 'pass', reason: null, missing: [], ...finding }
  })
}

/**
 * Holds either a document or a fault, and judge relies on that.
 */
interface FoundFile {
  readonly deliverable: Deliverable
  /** Why nothing can be looked for in it. */
  readonly fault?: Outcome
  readonly name?: string
  readonly document?: ReadDocument
}

async function lookInto(office: Office, folder: string, deliverable: Deliverable): Promise<FoundFile> {
  const path = join(folder, deliverable.path)
  // Both paths are resolved, so a link can't lead out of the folder unnoticed, and a folder that
  // is itself reached through a link still contains its files.
  const [real, root] = await Promise.all([realTarget(path), realTarget(folder)])
  const bytes = isInside(root, real) ? await unlessMissing(readWhole(real)).catch(() => 'unreadable' as const) : 'unreadable'
  if (bytes === 'unreadable') return { deliverable, fault: { reason: bytes } }
  if (!bytes) return { deliverable, fault: await misplaced(folder, deliverable) }
  // An empty buffer is truthy, so the test for a missing file above doesn't catch it.
  if (bytes.length === 0) return { deliverable, fault: { reason: 'empty_file' } }
  const names = await readdir(dirname(real))
  // A file system that ignores case opens a file under another spelling too. The directory listing
  // tells whether the exact name exists, which the fileNaming check needs.
  const name = names.find((known) => known === basename(path)) ?? basename(real)
  try {
    return { deliverable, name, document: await readDocument(office, real, bytes) }
  } catch {
    return { deliverable, name, fault: { reason: 'unreadable' } }
  }
}

async function readWhole(path: string): Promise<Buffer> {
  await using file = await openFile(path)
  // The size is checked before reading, so that a huge file is never loaded into memory. The error
  // makes the file "unreadable".
  if ((await file.stat()).size > MAX_FILE) throw new RangeError('Too large')
  return await file.readFile()
}

/** Members often write into the main folder what belongs into one below it. */
async function misplaced(folder: string, { path }: Deliverable): Promise<Outcome> {
  const names = await unlessMissing(readdir(folder))
  // A path without a folder part already points into the main folder, so its file can't be
  // misplaced. For out/report.md, a report.md in the main folder is reported as the actual
  // location.
  const isThere = path.includes('/') && names?.includes(basename(path))
  return isThere ? { reason: 'wrong_location', location: { expected: join(folder, path), actual: join(folder, basename(path)) } } : { reason: 'missing_file' }
}

function judge({ check, min = 1, columns = [] }: Acceptance, { deliverable, fault, name, document }: FoundFile): Outcome {
  // A fault decides every check that gets here, so even "exists" fails for a file that is empty or
  // can't be parsed.
  if (!document) return fault
  const { blocks, hasChart } = document
  const { sections = [] } = deliverable
  switch (check) {
    case 'exists':
    case 'manual':
      return undefined
    case 'fileNaming':
      return name === basename(deliverable.path) ? undefined : { reason: 'invalid_output_name' }
    case 'hasChart':
      return hasChart ? undefined : { reason: 'no_chart' }
    case 'sections':
      return lacking('missing_sections', sections.filter((section) => !sectionOf(blocks, section)))
    case 'sectionsSourced':
      // A section that isn't there counts as unsourced as well.
      return lacking('section_unsourced', sections.filter((section) => !sectionOf(blocks, section)?.some(({ text }) => CITATION.test(text))))
    case 'tableColumns':
      return lacking('missing_columns', bestMissing(blocks, columns))
    case 'verdict': {
      const verdict = verdictOf(blocks)
      return verdict ? { verdict } : { reason: 'verdict_missing' }
    }
    case 'citations':
    case 'minCitations':
    case 'gbt7714':
      return judgeSources(check, min, sourcesOf(blocks))
  }
}

const lacking = (reason: Reason, missing: readonly string[]): Outcome =>
  missing.length > 0 ? { reason, missing: missing.slice(0, MAX_NAMED).map((name) => name.slice(0, MAX_NAME)) } : undefined

/**
 * NFKC folds full-width characters into their usual form before the rest is stripped: "R&D"
 * becomes "rd".
 */
const key = (text: string): string => text.normalize('NFKC').toLowerCase().replace(/[\s\p{P}\p{S}]/gu, '')
/** Headings carry numbers of their own: "2.1 Results", "三、结论". */
const titleKey = (heading: string): string => key(heading.replace(/^[\s\d.]+|^第?[一二三四五六七八九十]+[章节、.]?\s*/u, ''))

/** All that stands below a heading, up to the next one that is as high. */
function sectionOf(blocks: readonly Block[], name: string): Block[] | undefined {
  const wanted = key(name)
  // Both forms are tried, so "1. Facts" is found as "Facts" and under its full text.
  const start = blocks.findIndex(({ level, text }) => level !== undefined && (key(text) === wanted || titleKey(text) === wanted))
  const level = blocks[start]?.level
  if (level === undefined) return undefined
  // A smaller level stands higher. Below a level 2 heading, level 3 headings stay inside the
  // section and the next level 1 or 2 ends it.
  const end = blocks.findIndex((block, index) => index > start && block.level !== undefined && block.level <= level)
  return blocks.slice(start + 1, end < 0 ? undefined : end)
}

/** A table may have more columns than it must; of several the nearest one counts. */
function bestMissing(blocks: readonly Block[], wanted: readonly string[]): readonly string[] {
  // The inner array keeps each table's list whole, as flatMap removes one layer. For "day" and
  // "Wind", a table with Day and Height lacks only "Wind".
  const lacks = blocks.flatMap(({ columns }) => (columns ? [wanted.filter((name) => !columns.some((column) => key(column) === key(name)))] : []))
  // Starting from all wanted columns means that a document without tables lacks every one of them.
  return lacks.reduce<readonly string[]>((best, missing) => (missing.length < best.length ? missing : best), wanted)
}

const CITATION = /\[\^?[\w-]{1,40}\](?!\()|\]\(https?:\/\/|<https?:\/\/|(?<![(<])https?:\/\//
/**
 * The lookahead leaves out links such as "[1](" and definitions such as "[1]:". The g flag is
 * required by matchAll.
 */
const NUMBERED = /\[(\d{1,4})\](?![(:])/g
/**
 * The number is in the first group for "[1]" or "[^1]:", and in the second for "1." or "1)".
 */
const ENTRY = /^\s*(?:[-*+]\s+)?(?:\[\^?(\d{1,4})\]:?|(\d{1,4})[.)、])\s*\S/

interface Sources {
  /** The numbers that the text refers to. */
  readonly cited: ReadonlySet<string>
  readonly entries: readonly { readonly number: string | undefined; readonly text: string }[]
  readonly links: ReadonlySet<string>
}

function sourcesOf(blocks: readonly Block[]): Sources {
  const heading = blocks.findLastIndex(({ level, text }) => level !== undefined && sourceHeadings.has(titleKey(text)))
  const list = new Set(heading < 0 ? [] : sectionOf(blocks, blocks[heading]?.text ?? ''))
  // Blocks are told apart by identity. The list has to be left out, or each entry's own "[1]"
  // would count as a reference to itself.
  const body = blocks.filter((block) => !list.has(block))
  const cited = new Set(body.flatMap(({ text }) => Array.from(text.matchAll(NUMBERED), ([, number = '']) => number)))
  const entries = [...list].filter(({ level }) => level === undefined).map(({ text }) => {
    const match = ENTRY.exec(text)
    return { number: match?.[1] ?? match?.[2], text }
  })
  const links = new Set(blocks.flatMap(({ text }) => text.match(/https?:\/\/[^\s)>\]]+/g) ?? []))
  return { cited, entries, links }
}

/** How GB/T 7714 marks the kind of a source, such as [M] or [EB/OL]. */
const SOURCE_KIND = /\[(?:[MCGNJDRSPAZ]|DB|CP|EB|DS|CM)(?:\/(?:OL|CD|MT|DK))?\]/

function judgeSources(check: 'citations' | 'minCitations' | 'gbt7714', min: number, { cited, entries, links }: Sources): Outcome {
  // The larger count is taken, not the sum, since a listed source often contains its link: three
  // entries with two links make three sources.
  const count = Math.max(entries.length, links.size)
  if (count === 0) return { reason: 'no_sources' }
  if (check === 'minCitations') return count < min ? { reason: 'too_few_citations' } : undefined
  if (check === 'gbt7714') {
    const wrong = entries.filter(({ text }) => !SOURCE_KIND.test(text)).map(({ number }, index) => `[${number ?? index + 1}]`)
    // Links alone get past the count above, but there is no entry whose form could be checked.
    if (entries.length === 0) return { reason: 'no_sources' }
    return wrong.length === 0 ? undefined : { ...lacking('invalid_citation_format', wrong), referenceIssues: wrong.slice(0, MAX_NAMED).map((label) => ({ label, reason: 'invalid_format' })) }
  }
  // An entry without a number goes by its place in the list. With [1] and [3] cited and entries 1
  // and 2 listed, "[3]" is reported; an entry that nobody cites is not.
  const listed = new Set(entries.map(({ number }, index) => number ?? String(index + 1)))
  return lacking('unresolved_citations', [...cited].filter((number) => !listed.has(number)).map((number) => `[${number}]`))
}

/**
 * Markdown emphasis may stand around the colon, so "**Verdict**: fail" is recognised too.
 */
const VERDICT = /(?:verdict|结论|判定)\s*[*_]*\s*[:：]\s*[*_`]*\s*(pass|fail|通过|不通过|未通过)/i

/** The last word counts: a report may quote an earlier one. What fails stands in the list below it. */
function verdictOf(blocks: readonly Block[]): ReportVerdict | undefined {
  const at = blocks.findLastIndex(({ text }) => VERDICT.test(text))
  const word = VERDICT.exec(blocks[at]?.text ?? '')?.[1]?.toLowerCase()
  if (word === undefined) return undefined
  if (word === 'pass' || word === '通过') return { verdict: 'pass', failures: [] }
  // List items are gathered from there to the end of the document, and other blocks in between are
  // skipped.
  const items = blocks.slice(at + 1).flatMap(({ text }) => /^\s*(?:[-*+]|\d+[.)])\s+(.+)$/.exec(text)?.[1]?.trim() ?? [])
  return { verdict: 'fail', failures: items.slice(0, MAX_NAMED).map((text) => text.slice(0, MAX_NAME)) }
}
