/*
 * Writes a whole document as plain text, without paging or limits. Headings, slides and sheets are
 * marked with "#", cells are parted by tabs and rows by line breaks, and an empty line stands
 * between blocks, slides or sheets.
 */
import type { OfficeFormat } from '#contract/preview/kind.ts'
import type { Cell } from '#platform/office/documents.ts'
import type { openOffice } from '#platform/office/office.ts'

/** All that is written in a document, for those who read only text. */
export async function readText(office: ReturnType<typeof openOffice>, format: OfficeFormat, document: Uint8Array): Promise<string> {
  if (format === 'docx') {
    const blocks = await office.call('blocks', document)
    return blocks.map((block) => {
      if (block.type === 'table') return block.rows.map((row) => row.join('\t')).join('\n')
      return block.type === 'heading' ? `${'#'.repeat(block.level)} ${block.text}` : block.text
    }).join('\n\n')
  }
  if (format === 'pptx') {
    const slides = await office.call('slides', document)
    // Slides are numbered from 1, and objects without text leave no empty line.
    return slides.map(({ objects }, index) => [`# ${index + 1}`, ...objects.map(({ text }) => text).filter(Boolean)].join('\n')).join('\n\n')
  }
  const sheets = await office.call('sheets', document)
  return sheets.map(({ name, rows }) => [`# ${name}`, ...rows.map((row) => row.map(cellText).join('\t'))].join('\n')).join('\n\n')
}

/**
 * A formula cell shows its last value and then the formula: 3 from A1+A2 becomes "3 (=A1+A2)". An
 * empty cell gives an empty string, so the tabs keep later columns in place, while 0 and false are
 * still written out.
 */
const cellText = (cell: Cell): string => (typeof cell === 'object' && cell ? `${cell.cachedValue ?? ''} (=${cell.formula})` : String(cell ?? ''))
