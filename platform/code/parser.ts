import { createRequire } from 'node:module'

import type { Parser } from 'web-tree-sitter'

/** A parser for one language, by the name of its grammar. */
export async function loadParser(language: string): Promise<Parser> {
  const { Language, Parser } = await import('web-tree-sitter')
  await Parser.init()
  const parser = new Parser()
  parser.setLanguage(await Language.load(createRequire(import.meta.url).resolve(`@vscode/tree-sitter-wasm/wasm/tree-sitter-${language}.wasm`)))
  return parser
}
