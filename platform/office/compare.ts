/*
 * Turns two versions of an office document into a flat list of changes. The readers first reduce
 * both versions to blocks, sheets or slides, and a function for each format matches these up.
 * Document blocks and sheet rows go through a line diff whose differing stretches are paired by
 * position, while sheets are matched by name and slides and their objects by id. The finders fill
 * in just the fields they know; the defaults and the id are added at the end.
 */
import { diffLines } from '../files/lineDiff.ts'
import { type Block, type Cell, columnName, readBlocks, readSheets, readSlides, type Sheet, type Slide } from './documents.ts'

export type OfficeFormat = 'docx' | 'xlsx' | 'pptx'

/** One object of a document that is not what it was. */
export interface OfficeChange {
  /** The same as long as the two versions are. */
  readonly id: string
  /**
   * A heading counts as a paragraph, so a changed level alone is no change.
   */
  readonly kind: 'paragraph' | 'table' | 'sheet' | 'cell_range' | 'slide' | 'shape' | 'chart'
  /** The number of the sheet or slide. */
  readonly page: number | null
  /**
   * A sheet's name, a slide's title or a shape's name; null for the blocks of a docx, and where a
   * title or shape name is empty.
   */
  readonly name: string | null
  /** The cells, such as A1:C1. */
  readonly area: string | null
  /**
   * Null where the object is new, just as `after` is null where it is gone.
   */
  readonly before: string | null
  readonly after: string | null
}

type Versions<Part> = readonly [older: readonly Part[], newer: readonly Part[]]

/** What changed between two versions of a document, object by object; nothing stands for a version that isn't there. */
export function compareOffice(format: OfficeFormat, before: Uint8Array | undefined, after: Uint8Array | undefined): OfficeChange[] {
  // A version that isn't there becomes an empty list, so all that the other one holds shows up as
  // added or removed without a case of its own.
  const both = <Part>(read: (document: Uint8Array) => Part[]): Versions<Part> => [before ? read(before) : [], after ? read(after) : []]
  const changes = format === 'docx' ? blockChanges(both(readBlocks)) : format === 'xlsx' ? sheetChanges(both(readSheets)) : slideChanges(both(readSlides))
  // The defaults come first so that a found value replaces them. The id is the position in the
  // list, so it means nothing outside this one comparison.
  return changes.map((change, index) => ({ ...nothing, ...change, id: `${index}` }))
}

const nothing = { page: null, name: null, area: null, before: null, after: null }
type Found = Pick<OfficeChange, 'kind'> & Partial<Omit<OfficeChange, 'id' | 'kind'>>

const textOf = (block: Block): string => (block.type === 'table' ? block.rows.map((row) => row.join('\t')).join('\n') : block.text)

const kindOf = ({ type }: Block) => (type === 'table' ? 'table' : 'paragraph')

/**
 * The kind is part of the key, or a table and a paragraph with the same text would pass for equal.
 */
const blockChanges = (versions: Versions<Block>): Found[] =>
  aligned(versions, (block) => `${kindOf(block)} ${textOf(block)}`, kindOf).flatMap(([older, newer]) => {
    const block = newer ?? older
    const found: Found = { kind: block ? kindOf(block) : 'paragraph', before: older ? textOf(older) : null, after: newer ? textOf(newer) : null }
    // An empty line more or less tells nobody anything.
    return found.before?.trim() || found.after?.trim() ? [found] : []
  })

/**
 * Sheets are known by name alone, so a renamed one is reported as a new sheet and a gone one. A
 * sheet that merely moved is not reported.
 */
function sheetChanges([older, newer]: Versions<Sheet>): Found[] {
  const changed = newer.flatMap((sheet, index): Found[] => {
    const known = older.find(({ name }) => name === sheet.name)
    const about = { page: index + 1, name: sheet.name }
    return known ? rowChanges(known, sheet).map((change) => ({ ...change, ...about })) : [{ kind: 'sheet', ...about, after: sheet.name }]
  })
  const gone = older.filter(({ name }) => !newer.some((sheet) => sheet.name === name))
  // A gone sheet has no place in the newer version, so its page stays null.
  return [...changed, ...gone.map(({ name }): Found => ({ kind: 'sheet', name, before: name }))]
}

function rowChanges(older: Sheet, newer: Sheet): Found[] {
  // Rows get their numbers before the diff, since the pairs no longer tell where a row stood.
  const numbered = ({ rows }: Sheet) => rows.map((cells, index) => ({ row: index + 1, texts: cells.map(cellText) }))
  // Trimming the end keeps empty cells after the last filled one from making two rows differ.
  return aligned([numbered(older), numbered(newer)], ({ texts }) => texts.join('\t').trimEnd()).flatMap(([before, after]) => {
    const [was, is] = [before?.texts ?? [], after?.texts ?? []]
    // A cell beyond the end of the shorter row counts as empty.
    const columns = Array.from({ length: Math.max(was.length, is.length) }, (_, column) => column).filter((column) => (was[column] ?? '') !== (is[column] ?? ''))
    const [first, last] = [columns[0], columns.at(-1)]
    const row = after?.row ?? before?.row
    // A blank row that was added or removed ends here, as none of its columns differ.
    if (first === undefined || last === undefined) return []
    const [from, to] = [`${columnName(first)}${row}`, `${columnName(last)}${row}`]
    // Runs from the first to the last changed column, with unchanged cells between them included.
    // For b, 3, 4 against b, 5, 6 the columns are 1 and 2, which gives "3\t4" and "5\t6".
    const part = (texts: readonly string[]): string => texts.slice(first, last + 1).join('\t')
    return [{ kind: 'cell_range', area: from === to ? from : `${from}:${to}`, before: before ? part(was) : null, after: after ? part(is) : null }]
  })
}

/**
 * A formula reads like "=A1*2 (42)", so a new result counts as a change even where the formula
 * stayed the same.
 */
const cellText = (cell: Cell): string =>
  cell === null ? '' : typeof cell === 'object' ? `=${cell.formula}${cell.cachedValue === undefined ? '' : ` (${cell.cachedValue})`}` : String(cell)

function slideChanges([older, newer]: Versions<Slide>): Found[] {
  const all = ({ objects }: Slide): string => objects.map(({ text }) => text).filter(Boolean).join('\n')
  const titleOf = ({ objects }: Slide): string | null => objects.find(({ isTitle }) => isTitle)?.text || null
  const changed = newer.flatMap((slide, index): Found[] => {
    // The id is what ties two slides together, not their place, so moving a slide is no change.
    const known = older.find(({ id }) => id === slide.id)
    const page = index + 1
    if (!known) return [{ kind: 'slide', page, name: titleOf(slide), after: all(slide) }]
    // The set keeps the older objects' order and puts the new ones after them.
    const ids = new Set([...known.objects, ...slide.objects].map(({ id }) => id))
    return [...ids].flatMap((id): Found[] => {
      const [was, is] = [known, slide].map(({ objects }) => objects.find((object) => object.id === id))
      // A new name alone is not reported; just text and kind count.
      if (was?.text === is?.text && was?.kind === is?.kind) return []
      return [{ kind: (is ?? was)?.kind ?? 'shape', page, name: (is ?? was)?.name || null, before: was?.text ?? null, after: is?.text ?? null }]
    })
  })
  const gone = older.filter(({ id }) => !newer.some((slide) => slide.id === id))
  return [...changed, ...gone.map((slide): Found => ({ kind: 'slide', name: titleOf(slide), before: all(slide) }))]
}

/** Pairs of what stands in the same place of both versions, where they differ. Only things of one kind make a pair. */
function aligned<Part>([older, newer]: Versions<Part>, keyOf: (part: Part) => string, kindOf: (part: Part) => unknown = () => ''): [Part | undefined, Part | undefined][] {
  return diffLines(older.map(keyOf), newer.map(keyOf)).flatMap(({ start, end, newStart, newEnd }) => {
    // Splitting a differing stretch by kind keeps a paragraph from being paired with a table.
    const [was, is] = [older.slice(start, end), newer.slice(newStart, newEnd)].map((parts) => Map.groupBy(parts, kindOf))
    const kinds = new Set([...(was?.keys() ?? []), ...(is?.keys() ?? [])])
    return [...kinds].flatMap((kind) => {
      const [before = [], after = []] = [was?.get(kind), is?.get(kind)]
      // The longer side sets the number of pairs, and the shorter one gives undefined. "Two"
      // against "2", "More" becomes Two with 2, then nothing with More.
      return Array.from({ length: Math.max(before.length, after.length) }, (_, index): [Part | undefined, Part | undefined] => [before[index], after[index]])
    })
  })
}
