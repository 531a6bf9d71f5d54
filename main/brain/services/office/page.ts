/*
 * Cuts one page out of a Word, PowerPoint or Excel document. The office handle parses the whole
 * document first; then blocks, slides or the rows of one sheet are sliced by offset and limit, and
 * what remains is trimmed to fixed sizes. `total` counts the entries before slicing, so a caller
 * can tell whether more pages follow.
 */
import type { OfficeContent, OfficePreview } from '#contract/office/content.ts'
import type { OfficeFormat } from '#contract/preview/kind.ts'
import type { openOffice } from '#platform/office/office.ts'

export interface PageRequest {
  readonly sheet: number
  readonly offset: number
  readonly limit: number
}

export type OfficePage = Pick<OfficePreview, 'content' | 'total' | 'truncated' | 'sheetNames' | 'sheetIndex'>

const MAX_CELL = 10_000
const MAX_COLUMNS = 100
const MAX_SHEET_NAME = 31
const MAX_TITLE = 500
const MAX_TEXT = 100_000
const TABLE = { rows: 1000, columns: 50 }

/** A part of what is written in a document. What is longer than a page may hold is cut. */
export async function readPage(office: ReturnType<typeof openOffice>, format: OfficeFormat, document: Uint8Array, { sheet, offset, limit }: PageRequest, signal: AbortSignal): Promise<OfficePage> {
  // Shared by `cut` and `first`, which set it, and read by `done`. The shown part therefore has to
  // be worked out before `done` is called, or a cut would go unreported.
  let truncated = false
  const cut = (text: string, maximum: number): string => {
    if (text.length > maximum) truncated = true
    return text.slice(0, maximum)
  }
  const first = <Part>(parts: readonly Part[], maximum: number): Part[] => {
    if (parts.length > maximum) truncated = true
    return parts.slice(0, maximum)
  }
  // Paging by itself doesn't count as truncation. Offset 20 with limit 10 gives the entries 20 to
  // 29, and `truncated` stays false unless one of them is too long.
  const slice = <Part>(parts: readonly Part[]): Part[] => parts.slice(offset, offset + limit)
  const done = (content: OfficeContent, total: number, sheets?: Pick<OfficePage, 'sheetNames' | 'sheetIndex'>): OfficePage => ({ content, total, truncated, ...sheets })

  if (format === 'docx') {
    const blocks = await office.call('blocks', document, signal)
    const shown = slice(blocks).map((block) => (block.type === 'table'
      ? { ...block, rows: first(block.rows, TABLE.rows).map((row) => first(row, TABLE.columns).map((cell) => cut(cell, MAX_CELL))) }
      : { ...block, text: cut(block.text, MAX_TEXT) }))
    return done({ kind: 'docx', blocks: shown }, blocks.length)
  }
  if (format === 'pptx') {
    const slides = await office.call('slides', document, signal)
    const shown = slice(slides).map(({ objects }) => {
      // Only the first object marked as a title becomes the title; a second one stays in the text.
      // An empty title or text leaves its field out.
      const title = objects.find(({ isTitle }) => isTitle)
      const text = objects.filter((object) => object !== title).map((object) => object.text).filter(Boolean).join('\n')
      return { ...(title?.text && { title: cut(title.text, MAX_TITLE) }), ...(text && { text: cut(text, MAX_TEXT) }) }
    })
    return done({ kind: 'pptx', slides: shown }, slides.length)
  }
  const sheets = await office.call('sheets', document, signal)
  // A sheet number past the end falls back to the last sheet: 7 in a workbook of three becomes 2.
  // Without any sheets the lookup finds nothing, and the page holds one sheet named "-" without
  // rows.
  const sheetIndex = Math.min(sheet, sheets.length - 1)
  const { name = '', rows = [] } = sheets[sheetIndex] ?? {}
  const shown = slice(rows).map((row) => first(row, MAX_COLUMNS).map((cell) => (typeof cell === 'string' ? cut(cell, MAX_CELL) : cell)))
  // Shortening a name doesn't set `truncated`, as that tells about content.
  const nameOf = (text: string): string => text.slice(0, MAX_SHEET_NAME) || '-'
  return done({ kind: 'xlsx', sheets: [{ name: nameOf(name), rows: shown }] }, rows.length, { sheetNames: sheets.map((each) => nameOf(each.name)), sheetIndex })
}
