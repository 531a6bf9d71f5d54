import type { Definition, Nodes, Root, RootContent } from 'mdast'
import { fromMarkdown } from 'mdast-util-from-markdown'
import { gfmFromMarkdown } from 'mdast-util-gfm'
import { gfm } from 'micromark-extension-gfm'

import { remarkCjkStrong } from './cjkStrong.ts'
import { remarkMentions } from './mentions.ts'
import { steadyEnd } from './steadyEnd.ts'

/** A paragraph, a list, a table and the like, as it stands on the top level of a text. */
export interface Block {
  node: RootContent
  /** The footnotes that it refers to, in order. */
  references: readonly string[]
}

const STEP = 4000
const options = { extensions: [gfm()], mdastExtensions: [gfmFromMarkdown()] }

/**
 * Reads a text that grows at its end. What comes can only change the last block, so the others stay the same objects and
 * are not read again.
 */
export function createParser(mentionNames: readonly string[] = []): (text: string, settled: boolean) => Block[] {
  const markMentions = remarkMentions(mentionNames)
  let done = ''
  let doneBlocks: Block[] = []
  /** Those in what is done: whatever comes after may refer to them. */
  let definitions = ''

  const read = (text: string, settled = false): Block[] => {
    const tree = fromMarkdown(definitions + text, options)
    if (text.includes('[')) resolveReferences(tree)
    tree.children = tree.children.filter((node) => offset(node) >= definitions.length)
    if (!settled && text.includes('[^')) awaitFootnotes(tree)
    remarkCjkStrong(tree)
    markMentions(tree)
    return tree.children.map((node) => ({ node, references: text.includes('[^') ? footnotesIn(node) : [] }))
  }

  const forget = (): void => {
    done = ''
    doneBlocks = []
    definitions = ''
  }

  /** Reads on from what is done, and counts as done what can't change any more. */
  const readOn = (text: string): Block[] => {
    const rest = text.slice(done.length)
    const blocks = read(steadyEnd(rest))
    // A block is done when the next one has begun for certain, with a whole line.
    const startOf = ({ node }: Block): number => rest.lastIndexOf('\n', offset(node) - definitions.length - 1) + 1
    const wholeLines = rest.lastIndexOf('\n')
    const next = blocks.findLastIndex((block) => startOf(block) < wholeLines)
    const nextBlock = blocks[next]
    if (!nextBlock || next === 0) return [...doneBlocks, ...blocks]
    const newlyDone = blocks.slice(0, next)
    const sources = newlyDone.filter(isDefinition).map(({ node }) => source(definitions + rest, node))
    done += rest.slice(0, startOf(nextBlock))
    if (sources.length > 0) {
      // Texts further up may have waited for them.
      definitions += `${sources.join('\n\n')}\n\n`
      doneBlocks = read(done)
    } else {
      doneBlocks = [...doneBlocks, ...newlyDone]
    }
    return [...doneBlocks, ...blocks.slice(next)]
  }

  return (text, settled) => {
    if (!text.startsWith(done)) forget()
    if (!settled) return readOn(text)
    // Reading takes more than twice as long for twice the length.
    for (let end = done.length + STEP; end < text.length; end = Math.max(end + STEP, 2 * end - done.length)) readOn(text.slice(0, end))
    const blocks = read(text.slice(done.length), true)
    const isWaiting = done.includes('[^') || (done !== '' && blocks.some(isDefinition))
    if (!isWaiting) return [...doneBlocks, ...blocks]
    forget()
    return read(text, true)
  }
}

const offset = (node: Nodes): number => node.position?.start.offset ?? 0
const source = (text: string, node: Nodes): string => text.slice(offset(node), node.position?.end.offset)
const isDefinition = ({ node }: Block): boolean => node.type === 'definition' || node.type === 'footnoteDefinition'

function footnotesIn(node: Nodes): string[] {
  if (node.type === 'footnoteReference') return [node.identifier]
  return 'children' in node && node.type !== 'footnoteDefinition' ? node.children.flatMap(footnotesIn) : []
}

/** The number of a footnote shows once the note is there, which as a rule comes last. */
function awaitFootnotes(node: Nodes): void {
  if (node.type === 'text') node.value = node.value.replaceAll(/\[\^[^\]\s]+\]/g, '')
  else if ('children' in node) node.children.forEach(awaitFootnotes)
}

/** Gives links and images that name a definition its address. */
function resolveReferences(tree: Root): void {
  const found = new Map<string, Definition>()
  const visit = (node: Nodes, act: (node: Nodes) => void): void => {
    act(node)
    if ('children' in node) for (const child of node.children) visit(child, act)
  }
  visit(tree, (node) => {
    if (node.type === 'definition' && !found.has(node.identifier)) found.set(node.identifier, node)
  })
  if (found.size === 0) return
  visit(tree, (node) => {
    if (node.type !== 'linkReference' && node.type !== 'imageReference') return
    const url = found.get(node.identifier)?.url ?? ''
    Object.assign(node, { type: node.type === 'linkReference' ? 'link' : 'image', url })
  })
}
