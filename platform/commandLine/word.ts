import type { SyntaxNode } from './parse.ts'
import type { Scope } from './scope.ts'

/** One word of a command as the program would get it. */
export interface Word {
  /** The source where the text isn't known. */
  readonly text: string
  /** Whether the program gets just this text. */
  readonly isKnown: boolean
  /** What the names begin with that a pattern stands for; it ends with a folder, or is empty for the current one. */
  readonly pattern?: string
  /** Written as it is, without anything that the shell replaces. */
  readonly isPlain: boolean
}

/** Whether it is known what the program gets, or at least where the files lie that it gets. */
export const isUnderstood = ({ isKnown, pattern }: Word): boolean => isKnown || pattern !== undefined

interface Piece {
  readonly text: string | undefined
  /** Unquoted text, in which the shell looks for patterns. */
  readonly isBare: boolean
  readonly isPlain: boolean
}

const PATTERN = /[*?[{]/

export function wordOf(node: SyntaxNode, scope: Scope): Word {
  const pieces = piecesOf(node, scope, true)
  const isPlain = pieces.every((piece) => piece.isPlain)
  if (!pieces.every((piece) => piece.text !== undefined)) return { text: node.text, isKnown: false, isPlain: false }
  const text = pieces.map((piece) => piece.text).join('')
  const bare = pieces.filter((piece) => piece.isBare).map((piece) => piece.text).join('')
  if (bare.startsWith('~') && pieces[0]?.isBare) return homeWord(node, text, scope)
  if (!PATTERN.test(bare)) return { text, isKnown: true, isPlain }
  // Names that the pattern itself leads out of its folder could lie anywhere.
  const at = text.search(PATTERN)
  const isContained = !/\.\.|[{,][^{}]*[/~$]/.test(text.slice(at))
  return { text: node.text, isKnown: false, isPlain: false, ...(isContained && { pattern: text.slice(0, text.lastIndexOf('/', at) + 1) }) }
}

function homeWord(node: SyntaxNode, text: string, scope: Scope): Word {
  const home = scope.variables.get('HOME')
  const unknown = { text: node.text, isKnown: false, isPlain: false }
  // Other names after it are those of other people.
  if (home === undefined || !/^~(?:\/|$)/.test(text)) return unknown
  const at = text.search(PATTERN)
  if (at < 0) return { text: home + text.slice(1), isKnown: true, isPlain: false }
  return /\.\.|[{,]/.test(text) ? unknown : { ...unknown, pattern: home + text.slice(1, text.lastIndexOf('/', at) + 1) }
}

function piecesOf(node: SyntaxNode, scope: Scope, isBare: boolean): Piece[] {
  const known = (text: string, isPlain = true): Piece => ({ text, isBare: false, isPlain })
  switch (node.type) {
    case 'word':
    case 'number':
      return barePieces(node.text)
    case 'raw_string':
      return [known(node.text.slice(1, -1))]
    case 'ansi_c_string':
      return [{ text: ansiText(node.text.slice(2, -1)), isBare: false, isPlain: false }]
    case 'string_content':
      return [known(node.text.replaceAll(/\\([$`"\\])/g, '$1').replaceAll('\\\n', ''))]
    case 'string':
      return stringPieces(node, scope)
    case 'translated_string':
    case 'command_name':
      return node.namedChildren.flatMap((child) => piecesOf(child, scope, isBare))
    case 'concatenation':
      return node.children.flatMap((child) => (child.isNamed ? piecesOf(child, scope, isBare) : barePieces(child.text)))
    case 'simple_expansion':
    case 'expansion': {
      const name = /^\$(?:\{(\w+)\}|(\w+))$/.exec(node.text)
      const value = name && scope.variables.get(name[1] ?? name[2] ?? '')
      // Outside of quotes the value could fall apart into several words, or vanish.
      const isOneWord = !isBare || /^[^\s*?[]+$/.test(value ?? '')
      return [{ text: isOneWord ? (value ?? undefined) : undefined, isBare: false, isPlain: false }]
    }
    default:
      return [{ text: undefined, isBare, isPlain: false }]
  }
}

/** The grammar leaves blanks out that stand beside something replaced, so they are taken from the source. */
function stringPieces(node: SyntaxNode, scope: Scope): Piece[] {
  const pieces: Piece[] = []
  let end = 1
  for (const child of node.namedChildren) {
    const start = child.startIndex - node.startIndex
    if (start > end) pieces.push({ text: node.text.slice(end, start), isBare: false, isPlain: true })
    pieces.push(...piecesOf(child, scope, false))
    end = child.endIndex - node.startIndex
  }
  const rest = node.text.slice(end, -1)
  return rest === '' && pieces.length > 0 ? pieces : [...pieces, { text: rest, isBare: false, isPlain: true }]
}

/** A backslash takes its meaning from the next character, and is no part of the word. */
function barePieces(text: string): Piece[] {
  return [...text.matchAll(/\\\n|\\([^])|[^\\]+|\\$/g)].flatMap(([match, escaped]): Piece[] => {
    if (match === '\\\n') return []
    if (escaped !== undefined) return [{ text: escaped, isBare: false, isPlain: true }]
    return [{ text: match, isBare: true, isPlain: !/[*?[{~]/.test(match) }]
  })
}

const ESCAPES: Record<string, string> = {
  n: '\n', t: '\t', r: '\r', a: '\x07', b: '\b', e: '\x1B', E: '\x1B', f: '\f', v: '\v', '\\': '\\', "'": "'", '"': '"', '?': '?',
}

/** What `$'…'` stands for; nothing when it holds an escape that only some shells know. */
function ansiText(text: string): string | undefined {
  let isKnown = true
  const result = text.replaceAll(/\\(?:x([0-9a-fA-F]{1,2})|u([0-9a-fA-F]{1,4})|([0-7]{1,3})|([^]))/g, (_, byte, unit, octal, letter) => {
    const code = byte ?? unit
    if (code !== undefined) return String.fromCharCode(parseInt(code, 16))
    if (octal !== undefined) return String.fromCharCode(parseInt(octal, 8) & 255)
    isKnown &&= letter in ESCAPES
    return ESCAPES[letter] ?? ''
  })
  return isKnown ? result : undefined
}
