/*
 * Turns the machine names of tools into titles for people. A title comes from the dictionary if it
 * has one, then from the tool's own title, and last from the words of its name, without those that
 * merely repeat the product. useToolLabels ties this to one connection by offering its name and
 * the prefix that its tools share as product names.
 */
import type { ConnectorTool } from '#contract/connectors/connector.ts'
import { hasText } from '#contract/text/dictionary.ts'
import type { Language } from '#contract/text/language.ts'
import type { Translator } from '#contract/text/translator.ts'

import { useTexts } from '../../kit/texts.ts'
import { localText } from '../basics/localText.ts'

const ACRONYMS: ReadonlySet<string> = new Set(['api', 'id', 'ids', 'url', 'pr', 'prs', 'mcp', 'sql', 'csv', 'pdf'])
const MAX_TITLE = 100

/** Tools are named for machines: "files_readText" reads "read text". */
const toolWords = (name: string): string[] =>
  name.replaceAll(/([a-z\d])([A-Z])/g, '$1 $2').split(/[\s_.:/-]+/).filter(Boolean).map((word) => word.toLowerCase())

/** The first word of all the names, which then says nothing. */
export function sharedToolPrefix(names: readonly string[]): string | undefined {
  const [first, ...rest] = names.map(toolWords)
  const prefix = first?.[0]
  return rest.length > 0 && [first, ...rest].every((words) => words && words.length > 1 && words[0] === prefix) ? prefix : undefined
}

export function toolTitle({ tool, title }: Pick<ConnectorTool, 'tool' | 'title'>, language: Language, t: Translator, products: readonly (string | undefined)[]): string {
  const key = `connectors.tool.${tool}`
  if (hasText(key)) return t(key)
  if (title?.trim()) return localText(title, language)
  const words = toolWords(tool)
  // The first product that matches wins; the counts aren't added up, so the connection's name goes
  // before the shared prefix.
  const own = products.map((product) => productWords(words, product)).find((count) => count > 0) ?? 0
  const text = words.slice(own).map((word) => (ACRONYMS.has(word) ? word.toUpperCase() : word)).join(' ').slice(0, MAX_TITLE)
  // Destructuring a string goes by code points, so a first character made of two units isn't torn
  // apart.
  const [initial = '', ...others] = text
  return initial ? initial.toUpperCase() + others.join('') : tool
}

/** How many words at the front only name the product. A name that says nothing else keeps them. */
function productWords(words: readonly string[], product: string | undefined): number {
  const pieces = product?.toLowerCase().replace(/^veskbot-/, '').split(/[\s_.-]+/).filter(Boolean) ?? []
  if (pieces.length === 0) return 0
  const difference = pieces.findIndex((piece, index) => words[index] !== piece)
  // No difference means that all pieces matched. For the pieces "acme tracker", the words "acme
  // list" differ at index 1, so one word is cut.
  const matching = difference < 0 ? pieces.length : difference
  // Also catches a product name run together, such as "acmetracker", which counts as one word.
  const count = matching === 0 && words[0] === pieces.join('') ? 1 : matching
  return words.length > count ? count : 0
}

export interface ToolLabels {
  title: (tool: Pick<ConnectorTool, 'tool' | 'title'>) => string
  description: (tool: ConnectorTool) => string
}

/** Names the tools of one connection for people. */
export function useToolLabels(product: string, tools: readonly ConnectorTool[]): ToolLabels {
  const { t, language } = useTexts()
  const products = [product, sharedToolPrefix(tools.map(({ tool }) => tool))]
  return {
    title: (tool) => toolTitle(tool, language, t, products),
    description: ({ displayDescription, description }) => displayDescription?.[language] ?? localText(description, language),
  }
}
