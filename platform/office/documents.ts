/*
 * Reads the plain content out of Word, Excel and PowerPoint files, leaving looks aside. Each
 * reader opens the archive through `OfficeParts`, starts at the main part and fails with
 * `office_unreadable` if what it needs there is missing. Sheets and slides are then found by
 * following the main part's relationships, in the order in which it lists them. Text from
 * documents and slides goes through the same paragraph walker, while cells have their own.
 */
import { all, below, child, type Element, OfficeParts, written } from './parts.ts'

export type Block =
  | { readonly type: 'paragraph'; readonly text: string }
  | { readonly type: 'heading'; readonly text: string; readonly level: number }
  | { readonly type: 'table'; readonly rows: readonly (readonly string[])[] }

export type CellValue = string | number | boolean | null
/**
 * `cachedValue` is the result stored beside the formula, left out where there is none; nothing is
 * calculated here.
 */
export type Cell = CellValue | { readonly formula: string; readonly cachedValue?: Exclude<CellValue, null> }

export interface Sheet {
  readonly name: string
  /** Row by row, from the first one on. */
  readonly rows: readonly (readonly Cell[])[]
}

export interface SlideObject {
  readonly id: string
  readonly kind: 'shape' | 'table' | 'chart'
  readonly name: string
  readonly text: string
  readonly isTitle: boolean
}

export interface Slide {
  /**
   * What the slide's relationship leads to, which is also the name its part is read by.
   */
  readonly id: string
  readonly objects: readonly SlideObject[]
}

/** No sheet or column beyond these is read. */
const MAX_SHEETS = 50
/**
 * Gaps between rows are filled in, so without this limit a single row with a huge number would
 * fill the memory.
 */
const MAX_ROWS = 100_000
const MAX_COLUMNS = 1000

export function readBlocks(document: Uint8Array): Block[] {
  const parts = new OfficeParts(document)
  // Headings are recognised by the name of their style, since a paragraph refers to a style by an
  // id that need not say "heading".
  const names = new Map(all(parts.read('word/styles.xml'), 'style').map((style) => [style.attributes['styleId'], child(style, 'name')?.attributes['val']]))
  const body = child(parts.read('word/document.xml'), 'body')
  if (!body) throw new Error('office_unreadable')
  return contentOf(body).map((element): Block => {
    if (element.name === 'tbl') return { type: 'table', rows: all(element, 'tr').map((row) => all(row, 'tc').map((cell) => below(cell, 'p').map(paragraph).join('\n'))) }
    const style = child(element, 'pPr', 'pStyle')?.attributes['val']
    // "heading 2" gives 2. Levels are held between 1 and 6, so "heading 9" becomes 6.
    const level = /^heading (\d)$/i.exec(names.get(style) ?? '')?.[1]
    const text = paragraph(element)
    return level === undefined ? { type: 'paragraph', text } : { type: 'heading', text, level: Math.min(6, Math.max(1, Number(level))) }
  })
}

/** Fields to fill in and the like only lie around paragraphs. */
const contentOf = (element: Element): Element[] =>
  element.children.flatMap((each) => (each.name === 'p' || each.name === 'tbl' ? [each] : each.name === 'sdt' ? contentOf(child(each, 'sdtContent') ?? each) : []))

/** What was deleted with changes being tracked has elements of its own, which count for nothing here. */
function paragraph(element: Element): string {
  if (element.name === 't') return written(element)
  if (element.name === 'tab') return '\t'
  if (element.name === 'br' || element.name === 'cr') return '\n'
  // The properties are skipped because they can define tab stops, whose elements are also called
  // `tab` and would be read as typed tabs.
  return element.name === 'pPr' || element.name === 'rPr' ? '' : element.children.map(paragraph).join('')
}

export function readSheets(document: Uint8Array): Sheet[] {
  const parts = new OfficeParts(document)
  const links = parts.links('xl/workbook.xml')
  // Cutting the list here means that the parts of further sheets are not even read.
  const sheets = all(child(parts.read('xl/workbook.xml'), 'sheets'), 'sheet').slice(0, MAX_SHEETS)
  if (sheets.length === 0) throw new Error('office_unreadable')
  const shared = all(parts.read('xl/sharedStrings.xml'), 'si').map(cellText)
  return sheets.map(({ attributes: { name = '', id = '' } }) => ({ name, rows: rowsOf(parts.read(links.get(id) ?? ''), shared) }))
}

function rowsOf(sheet: Element | undefined, shared: readonly string[]): Cell[][] {
  const rows: Cell[][] = []
  for (const row of all(child(sheet, 'sheetData'), 'row')) {
    // A row without a number follows the last one.
    const number = Number(row.attributes['r'] ?? rows.length + 1)
    // Written as a negation so that a number that can't be parsed, NaN, is skipped too, as are
    // rows that repeat or go backwards.
    if (!(number > rows.length && number <= MAX_ROWS)) continue
    // Rows that the file leaves out become empty ones, so that index + 1 is the row's number.
    // After row 1, a row 3 adds two entries, the first of which stays empty.
    while (rows.length < number) rows.push([])
    const cells = rows[number - 1] ?? []
    for (const cell of all(row, 'c')) {
      const column = columnIndex(cell.attributes['r']) ?? cells.length
      if (column >= MAX_COLUMNS) continue
      // Nulls stand for cells left out, so the index remains the column: D1 straight after A1 adds
      // two of them.
      while (cells.length < column) cells.push(null)
      cells[column] = cellOf(cell, shared)
    }
  }
  return rows
}

function cellOf(cell: Element, shared: readonly string[]): Cell {
  const value = valueOf(cell, shared)
  const formula = child(cell, 'f')
  const text = formula && written(formula)
  // A formula element without text of its own leaves just the value.
  return text ? { formula: text, ...(value !== null && { cachedValue: value }) } : value
}

function valueOf(cell: Element, shared: readonly string[]): CellValue {
  const type = cell.attributes['t']
  if (type === 'inlineStr') return cellText(child(cell, 'is') ?? cell)
  const found = child(cell, 'v')
  if (!found) return null
  const text = written(found)
  // The value of a shared string is its index in the workbook's common list.
  if (type === 's') return shared[Number(text)] ?? ''
  if (type === 'b') return text === '1'
  // Other types, such as error values, keep their text as it is.
  return type === undefined || type === 'n' ? Number(text) : text
}

/** Without how it is spoken, which some languages add. */
const cellText = (element: Element): string => element.name === 'rPh' ? '' : element.name === 't' ? written(element) : element.children.map(cellText).join('')

/** The column that a cell's name begins with, from 0 on. */
function columnIndex(reference = ''): number | undefined {
  const [letters = ''] = /^[A-Z]{0,3}/.exec(reference) ?? []
  // Counts in base 26 with A as 1, then shifts to start at 0: AB is 1 * 26 + 2 - 1 = 27.
  return letters === '' ? undefined : Array.from(letters).reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1
}

/** What people call a column, from 0 on. */
export function columnName(index: number): string {
  const letter = String.fromCharCode(65 + (index % 26))
  // The reverse of `columnIndex`. One is taken off because no letter stands for zero: 27 gives B
  // for the remainder 1, and 27 / 26 rounded down less 1 is 0, so A goes before it.
  return index < 26 ? letter : columnName(Math.floor(index / 26) - 1) + letter
}

export function readSlides(document: Uint8Array): Slide[] {
  const parts = new OfficeParts(document)
  const presentation = parts.read('ppt/presentation.xml')
  if (!presentation) throw new Error('office_unreadable')
  const links = parts.links('ppt/presentation.xml')
  return all(child(presentation, 'sldIdLst'), 'sldId').map(({ attributes }) => {
    const id = links.get(attributes['id'] ?? '') ?? ''
    return { id, objects: objectsOf(child(parts.read(id), 'cSld', 'spTree')) }
  })
}

function objectsOf(tree: Element | undefined): SlideObject[] {
  return tree?.children.flatMap((element): SlideObject[] => {
    // Groups are dissolved, so their members stand among the slide's other objects.
    if (element.name === 'grpSp') return objectsOf(element)
    if (element.name !== 'sp' && element.name !== 'graphicFrame') return []
    // The element with the id and name is called differently in shapes and frames, but begins with
    // "nv" in both.
    const about = element.children.find(({ name }) => name.startsWith('nv'))
    const { id = '', name = '' } = child(about, 'cNvPr')?.attributes ?? {}
    const role = child(about, 'nvPr', 'ph')?.attributes['type']
    const table = below(element, 'tbl')[0]
    // A frame that holds no table counts as a chart.
    const isChart = element.name === 'graphicFrame' && !table
    return [{
      id, name, kind: table ? 'table' : isChart ? 'chart' : 'shape',
      text: table ? all(table, 'tr').map((row) => all(row, 'tc').map(linesOf).join('\t')).join('\n') : linesOf(element),
      isTitle: role === 'title' || role === 'ctrTitle',
    }]
  }) ?? []
}

const linesOf = (element: Element): string => below(element, 'p').map(paragraph).join('\n')

/**
 * Looks just at the names of the parts. Relationship files in a folder below `charts` don't match,
 * since no further slash is allowed.
 */
export const hasChart = (document: Uint8Array): boolean =>
  new OfficeParts(document).names.some((name) => /^(?:word|xl|ppt)\/charts\/chart[^/]*\.xml$/.test(name))
