import type { Emphasis, Nodes, PhrasingContent, Root } from 'mdast'

export interface MentionPart {
  text: string
  mention: boolean
}

/** Cuts a text where it mentions somebody by one of the names. */
export function mentionParts(text: string, names: readonly string[]): MentionPart[] {
  const pattern = mentionPattern(names)
  return pattern ? cut(text, pattern) : [{ text, mention: false }]
}

/** Marks every mention of the names in a parsed text. */
export function remarkMentions(names: readonly string[]): (tree: Root) => void {
  const pattern = mentionPattern(names)
  return (tree) => {
    if (pattern) mark(tree, pattern)
  }
}

/** A mention is drawn with a style of its own. */
export const isMention = (node: Emphasis): boolean => node.data === mentionData

const mentionData = {}

function mark(node: Nodes, pattern: RegExp): void {
  if (!('children' in node) || node.type === 'link') return
  node.children = (node.children as PhrasingContent[]).flatMap((child): PhrasingContent[] => {
    if (child.type !== 'text' || !child.value.includes('@')) {
      mark(child, pattern)
      return [child]
    }
    return cut(child.value, pattern).flatMap(({ text, mention }): PhrasingContent[] => {
      if (text === '') return []
      const value = { type: 'text', value: text } as const
      return [mention ? { type: 'emphasis', data: mentionData, children: [value] } : value]
    })
  })
}

function mentionPattern(names: readonly string[]): RegExp | undefined {
  // A longer name goes before one that it begins with.
  const known = [...new Set(names)].filter(Boolean).sort((one, other) => other.length - one.length)
  if (known.length === 0) return undefined
  return new RegExp(String.raw`(?<=^|[\s(\[{，。；：,;:])@(?:${known.map(literally).join('|')})(?=$|[\s\p{P}])`, 'gu')
}

const literally = (name: string): string => name.replaceAll(/[\\^$.*+?()[\]{}|]/g, String.raw`\$&`)

function cut(text: string, pattern: RegExp): MentionPart[] {
  const parts: MentionPart[] = []
  let end = 0
  for (const { 0: mention, index } of text.matchAll(pattern)) {
    parts.push({ text: text.slice(end, index), mention: false }, { text: mention, mention: true })
    end = index + mention.length
  }
  parts.push({ text: text.slice(end), mention: false })
  return parts
}
