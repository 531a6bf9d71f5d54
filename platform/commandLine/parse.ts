import { createRequire } from 'node:module'

import type { Node, Parser } from 'web-tree-sitter'

export type SyntaxNode = Node

let parser: Promise<Parser> | undefined

/** The syntax tree of a shell command. The grammar loads with the first one. */
export async function parse(command: string): Promise<{ readonly root: SyntaxNode; dispose(): void } | undefined> {
  parser ??= load()
  const tree = (await parser).parse(command)
  return tree ? { root: tree.rootNode, dispose: () => tree.delete() } : undefined
}

async function load(): Promise<Parser> {
  const { Language, Parser } = await import('web-tree-sitter')
  await Parser.init()
  const grammar = await Language.load(createRequire(import.meta.url).resolve('@vscode/tree-sitter-wasm/wasm/tree-sitter-bash.wasm'))
  const created = new Parser()
  created.setLanguage(grammar)
  return created
}
