import { extname } from 'node:path'

import type { openOffice } from '#platform/office/office.ts'

/** One paragraph, heading or table of a document, with the line that it stands in where there are lines. */
export interface Block {
  readonly text: string
  /** From 1 for the highest heading; nothing for other text. */
  readonly level?: number
  /** The first row of a table. */
  readonly columns?: readonly string[]
  readonly line?: number
}

export interface ReadDocument {
  readonly blocks: readonly Block[]
  readonly hasChart: boolean
}

/** What a check can see of a file: enough of its structure to find headings, tables, sources and charts. */
export async function readDocument(office: ReturnType<typeof openOffice>, path: string, bytes: Uint8Array): Promise<ReadDocument> {
  switch (extname(path).toLowerCase()) {
    case '.docx': {
      const blocks = await office.call('blocks', bytes)
      return {
        blocks: blocks.map((block) => (block.type === 'table' ? { text: '', columns: block.rows[0] ?? [] } : { text: block.text, ...(block.type === 'heading' && { level: block.level }) })),
        hasChart: await office.call('hasChart', bytes),
      }
    }
    case '.xlsx': {
      const sheets = await office.call('sheets', bytes)
      const rows = sheets.flatMap((sheet) => sheet.rows.slice(0, MAX_HEADER_ROWS))
      return { blocks: rows.map((cells) => ({ text: '', columns: cells.filter((cell) => typeof cell === 'string') })), hasChart: await office.call('hasChart', bytes) }
    }
    case '.pptx':
      return { blocks: [], hasChart: await office.call('hasChart', bytes) }
    default:
      return { blocks: markdownBlocks(new TextDecoder().decode(bytes)), hasChart: false }
  }
}

/** A table in a sheet may begin below a title. */
const MAX_HEADER_ROWS = 200

/** Line by line, since a check must not hold up anybody over a long text. */
export function markdownBlocks(markdown: string): Block[] {
  const lines = markdown.split(/\r?\n/)
  const blocks: Block[] = []
  let fence: string | undefined
  for (const [index, text] of lines.entries()) {
    const mark = /^ {0,3}(`{3,}|~{3,})/.exec(text)?.[1]
    if (mark && (fence === undefined || (mark.startsWith(fence) && text.trim() === mark))) fence = fence === undefined ? mark : undefined
    else if (fence === undefined && text.trim()) {
      const heading = /^ {0,3}(#{1,6})[ \t]+(.*?)[ \t]*#*[ \t]*$/.exec(text)
      const isTable = /^[ \t]*\|?[ \t]*:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)*\|?[ \t]*$/.test(lines[index + 1] ?? '') && text.includes('|')
      blocks.push({
        text: heading?.[2] ?? text, line: index + 1,
        ...(heading?.[1] && { level: heading[1].length }),
        ...(isTable && { columns: text.replace(/^[ \t]*\||\|[ \t]*$/g, '').split('|').map((cell) => cell.trim()) }),
      })
    }
  }
  return blocks
}
