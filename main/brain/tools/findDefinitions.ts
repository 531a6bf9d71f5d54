import { join } from 'node:path'

import { literal } from '#platform/base/literal.ts'
import { CODE_FILES } from '#platform/code/symbols.ts'

import type { WorkFiles } from '../services/workplace/workFiles.types.ts'
import type { Outline } from './codeTool.ts'

interface Wanted {
  readonly path: string
  /** What the files say somewhere. */
  readonly text: string
  readonly caseSensitive: boolean
}

/** The definitions of all names that fit, each with its place, and every line with the text. */
export async function findDefinitions(files: WorkFiles, { path, text, caseSensitive }: Wanted, outline: Outline, fits: (name: string) => boolean) {
  const { path: root, matches, truncated } = await files.searchText({ path, query: literal(text), include: CODE_FILES, caseSensitive })
  const names = [...new Set(matches.map(({ file }) => file))]
  const found = await Promise.all(names.map(async (name) => {
    const symbols = (await outline(join(root, name))) ?? []
    return symbols.filter((symbol) => fits(symbol.name)).map(({ kind, name: symbol, line, endLine }) => `${name}:${line}-${endLine}  ${kind} ${symbol}`)
  }))
  return { definitions: found.flat(), matches, isWhole: truncated === undefined }
}
