import type { Nodes, PhrasingContent, Root, Text } from 'mdast'

const CJK = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\u3000-\u303F\uFF00-\uFFEF]/u
const PAIR = /\*\*([^\s*](?:[^*]*[^\s*])?)\*\*/g

/**
 * Makes bold what was meant so next to Chinese, Japanese and Korean text. These write no spaces around a bold word, so
 * the standard's rules leave the asterisks standing, or pair them with those of the next word.
 */
export function remarkCjkStrong(tree: Root): void {
  repair(tree)
}

function repair(node: Nodes): void {
  if (!('children' in node) || node.type === 'link') return
  // A text stands only among other texts of a line.
  const children = node.children as PhrasingContent[]
  if (!children.some(isMarked)) return children.forEach(repair)
  node.children = unpair(children).flatMap((child) => {
    if (isMarked(child)) return split(child.value) ?? [child]
    repair(child)
    return [child]
  })
}

const isMarked = (node: Nodes): node is Text => node.type === 'text' && node.value.includes('**')

/** Undoes bold that reaches from the end of one bold word to the beginning of the next. */
function unpair(children: readonly PhrasingContent[]): PhrasingContent[] {
  const valueAt = (index: number): string => {
    const node = children[index]
    return node?.type === 'text' ? node.value : ''
  }
  const merged: PhrasingContent[] = []
  children.forEach((child, index) => {
    const before = /\*\*([^*]*)$/.exec(valueAt(index - 1))?.[1] ?? ''
    const after = /^([^*]*)\*\*/.exec(valueAt(index + 1))?.[1] ?? ''
    const inner = child.type === 'strong' && (CJK.test(before) || CJK.test(after)) ? onlyText(child.children) : undefined
    const text = child.type === 'text' ? child.value : inner && `**${inner}**`
    const last = merged.at(-1)
    if (text === undefined) merged.push(child)
    else if (last?.type === 'text') last.value += text
    else merged.push({ type: 'text', value: text })
  })
  return merged
}

function onlyText(children: readonly PhrasingContent[]): string | undefined {
  const values = children.flatMap((child) => (child.type === 'text' ? [child.value] : []))
  return values.length > 0 && values.length === children.length ? values.join('') : undefined
}

function split(value: string): PhrasingContent[] | undefined {
  const parts: PhrasingContent[] = []
  let end = 0
  const addText = (until: number): void => {
    if (until > end) parts.push({ type: 'text', value: value.slice(end, until) })
  }
  for (const { 0: pair, 1: inner = '', index } of value.matchAll(PAIR)) {
    const next = index + pair.length
    if (!CJK.test(inner) && !CJK.test(value.charAt(next))) continue
    addText(index)
    parts.push({ type: 'strong', children: [{ type: 'text', value: inner }] })
    end = next
  }
  if (parts.length === 0) return undefined
  addText(value.length)
  return parts
}
