import type { Node, Parser } from 'web-tree-sitter'

import { loadParser } from '../code/parser.ts'

export type SyntaxNode = Node

let parser: Promise<Parser> | undefined

/** The syntax tree of a shell command. The grammar loads with the first one. */
export async function parse(command: string): Promise<{ readonly root: SyntaxNode; dispose(): void } | undefined> {
  parser ??= loadParser('bash')
  const tree = (await parser).parse(command)
  return tree ? { root: tree.rootNode, dispose: () => tree.delete() } : undefined
}
