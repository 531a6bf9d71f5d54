import type { Node, Parser } from 'web-tree-sitter'

import { serveThread } from '../base/thread.ts'
import { loadParser } from './parser.ts'

/** Something in a program that has a name of its own. */
export interface CodeSymbol {
  readonly name: string
  /** As its language calls it, such as "class" or "method". */
  readonly kind: string
  /** The first line is 1. */
  readonly line: number
  readonly endLine: number
  /** How many others it lies in. */
  readonly depth: number
}

const NAMED = /^(?:abstract_|generator_|singleton_|internal_)?(class|method|function|interface|enum|struct|union|trait|impl|mod|module|namespace|record|constructor|macro|type_alias|type)(?:_declaration|_definition|_item|_specifier|_spec)?$/
/** Ruby has no longer names; in other languages these words stand for something else when they stand alone. */
const SHORT = new Set(['class', 'method', 'module', 'singleton_method'])
/** What lies in these is nobody's business but theirs. */
const CLOSED = /^(?:function|method|constructor|macro)$/
const WITHOUT_NAMES = /_expression$|^arguments$|^argument_list$|^comment$|^string/

const parsers = new Map<string, Promise<Parser>>()

/** The names that a program text defines, in their order. */
async function outline({ text, language }: { readonly text: string; readonly language: string }): Promise<CodeSymbol[]> {
  let parser = parsers.get(language)
  if (!parser) parsers.set(language, (parser = loadParser(language)))
  const tree = (await parser).parse(text)
  if (!tree) return []
  const symbols: CodeSymbol[] = []
  collect(tree.rootNode, 0, symbols)
  tree.delete()
  return symbols
}

function collect(parent: Node, depth: number, symbols: CodeSymbol[]): void {
  for (const node of parent.namedChildren) {
    if (!node || WITHOUT_NAMES.test(node.type)) continue
    const found = symbolOf(node)
    if (found) symbols.push({ ...found, line: node.startPosition.row + 1, endLine: node.endPosition.row + 1, depth })
    if (!found || !CLOSED.test(found.kind)) collect(node, found ? depth + 1 : depth, symbols)
  }
}

function symbolOf(node: Node): Pick<CodeSymbol, 'name' | 'kind'> | undefined {
  const value = node.childForFieldName('value')
  if (node.type === 'variable_declarator' && value && /function|class/.test(value.type)) {
    return { name: node.childForFieldName('name')?.text ?? '', kind: value.type.startsWith('class') ? 'class' : 'function' }
  }
  const kind = NAMED.exec(node.type)?.[1]
  const isReference = node.type.endsWith('_specifier') && !node.childForFieldName('body')
  if (kind === undefined || isReference || (kind === node.type && !SHORT.has(kind))) return undefined
  const name = nameOf(node)
  return name ? { name, kind: kind === 'type_alias' ? 'type' : kind } : undefined
}

/** C has it within what the function gives back. */
function nameOf(node: Node): string | undefined {
  const named = node.childForFieldName('name') ?? node.childForFieldName('type')
  for (let inner = node.childForFieldName('declarator'); inner; inner = inner.childForFieldName('declarator')) {
    if (!inner.childForFieldName('declarator')) return inner.text
  }
  return named?.text
}

export const parsing = serveThread({ outline })
