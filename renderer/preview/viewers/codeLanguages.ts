/*
 * Picks the colouring for a file in the code viewer. The file's ending is looked up in a fixed
 * table of stream parsers, and the parser found is wrapped as an editor extension.
 */
import { StreamLanguage, type StreamParser } from '@codemirror/language'
import { css } from '@codemirror/legacy-modes/mode/css'
import { javascript, typescript } from '@codemirror/legacy-modes/mode/javascript'
import { python } from '@codemirror/legacy-modes/mode/python'
import { shell } from '@codemirror/legacy-modes/mode/shell'
import { standardSQL } from '@codemirror/legacy-modes/mode/sql'
import { html, xml } from '@codemirror/legacy-modes/mode/xml'
import { yaml } from '@codemirror/legacy-modes/mode/yaml'
import type { Extension } from '@codemirror/state'

import { extensionOf } from '#contract/attachments/fileTypes.ts'

/**
 * The first row that lists an ending wins, so an ending belongs in one row only. JSON has no row
 * of its own and is coloured as JavaScript.
 */
const languages: readonly (readonly [parser: StreamParser<unknown>, extensions: readonly string[]])[] = [
  [typescript, ['ts', 'tsx']],
  [javascript, ['js', 'jsx', 'mjs', 'json']],
  [css, ['css']],
  [html, ['html', 'htm']],
  [python, ['py']],
  [shell, ['sh']],
  [standardSQL, ['sql']],
  [yaml, ['yml', 'yaml']],
  [xml, ['xml']],
]

/** Colours a file by the ending of its name; most stay plain. */
export function languageOf(name: string): Extension {
  const extension = extensionOf(name)
  const parser = languages.find(([, extensions]) => extensions.includes(extension))?.[0]
  // An empty array is a valid extension that adds nothing, so an unknown ending gives plain text,
  // not an error.
  return parser ? StreamLanguage.define(parser) : []
}
