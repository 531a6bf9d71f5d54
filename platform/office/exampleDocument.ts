/*
 * Makes tiny Word, Excel and PowerPoint files for tests by writing the XML of their parts as
 * strings and zipping them. They hold little beyond what the readers look at, not all that an
 * office program might expect. Sheets and slides are tied to their main part by relationship ids
 * counted from their position.
 */
import { createZip } from '../base/zip.ts'

/**
 * A fixed time, so that the files don't depend on when they are made.
 */
const modified = new Date(2026, 0, 1)
const zip = (parts: Readonly<Record<string, string>>): Buffer =>
  createZip(Object.entries(parts).map(([name, text]) => ({ name, bytes: Buffer.from(`<?xml version="1.0"?>${text}`), modified })))

/**
 * The ids are r0, r1 and so on, so the targets must come in the same order as the elements that
 * refer to them.
 */
const links = (targets: readonly string[]): string =>
  `<Relationships>${targets.map((target, index) => `<Relationship Id="r${index}" Target="${target}"/>`).join('')}</Relationships>`

/** A document for Word of these paragraphs; what begins with "# " is a heading, and a list a table's row. */
export const wordDocument = (...blocks: readonly (string | readonly string[])[]): Buffer => {
  // Text goes into the XML unescaped, so a caller has to write `&amp;` for an ampersand. The
  // deleted run is there to show that readers leave it out.
  const paragraph = (text: string): string =>
    `<w:p>${text.startsWith('# ') ? '<w:pPr><w:pStyle w:val="1"/></w:pPr>' : ''}<w:r><w:t>${text.replace('# ', '')}</w:t></w:r><w:del><w:r><w:delText>gone</w:delText></w:r></w:del></w:p>`
  const body = blocks.map((block) => (typeof block === 'string' ? paragraph(block) : `<w:tbl><w:tr>${block.map((cell) => `<w:tc>${paragraph(cell)}</w:tc>`).join('')}</w:tr></w:tbl>`))
  return zip({
    'word/document.xml': `<w:document><w:body>${body.join('')}<w:sectPr/></w:body></w:document>`,
    'word/styles.xml': '<w:styles><w:style w:styleId="1"><w:name w:val="heading 1"/></w:style></w:styles>',
  })
}

/** A workbook. What begins with "=" is a formula whose result is 42. */
export const workbook = (sheets: Readonly<Record<string, readonly (readonly (string | number)[])[]>>, { hasChart = false } = {}): Buffer => {
  // Keys and values of an object come in the same order, which lets the index alone link a name to
  // its rows.
  const names = Object.keys(sheets)
  // Strings are written into the cell itself, so no shared strings part is needed.
  const cell = (value: string | number, place: string): string =>
    typeof value === 'number' ? `<c r="${place}"><v>${value}</v></c>`
      : value.startsWith('=') ? `<c r="${place}"><f>${value.slice(1)}</f><v>42</v></c>` : `<c r="${place}" t="inlineStr"><is><t>${value}</t></is></c>`
  // Column letters are counted straight up from A, so a row may have at most 26 cells.
  return zip({
    ...(hasChart && { 'xl/charts/chart1.xml': '<chartSpace/>' }),
    'xl/workbook.xml': `<workbook><sheets>${names.map((name, index) => `<sheet name="${name}" sheetId="${index}" r:id="r${index}"/>`).join('')}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': links(names.map((_, index) => `worksheets/sheet${index}.xml`)),
    ...Object.fromEntries(Object.values(sheets).map((rows, index) => [`xl/worksheets/sheet${index}.xml`, `<worksheet><sheetData>${
      rows.map((cells, row) => `<row r="${row + 1}">${cells.map((value, column) => cell(value, `${String.fromCharCode(65 + column)}${row + 1}`)).join('')}</row>`).join('')
    }</sheetData></worksheet>`])),
  })
}

/** Slides, each with a title and a text. */
export const presentation = (...slides: readonly (readonly [title: string, text: string])[]): Buffer => {
  // The id also makes the name, such as "Shape 3", and without a role no placeholder is written.
  const shape = (id: number, text: string, role = ''): string =>
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="Shape ${id}"/><p:nvPr>${role && `<p:ph type="${role}"/>`}</p:nvPr></p:nvSpPr><p:txBody><a:p><a:r><a:t>${text}</a:t></a:r></a:p></p:txBody></p:sp>`
  // These targets start at the archive's root, unlike the workbook's relative ones. The text sits
  // in a group, so it is found just by a reader that looks inside groups. Paths count from the
  // slide's position, so two versions match slide by slide.
  return zip({
    'ppt/presentation.xml': `<p:presentation><p:sldIdLst>${slides.map((_, index) => `<p:sldId r:id="r${index}" id="${256 + index}"/>`).join('')}</p:sldIdLst></p:presentation>`,
    'ppt/_rels/presentation.xml.rels': links(slides.map((_, index) => `/ppt/slides/slide${index}.xml`)),
    ...Object.fromEntries(slides.map(([title, text], index) => [
      `ppt/slides/slide${index}.xml`, `<p:sld><p:cSld><p:spTree>${shape(2, title, 'title')}<p:grpSp>${shape(3, text)}</p:grpSp></p:spTree></p:cSld></p:sld>`,
    ])),
  })
}
