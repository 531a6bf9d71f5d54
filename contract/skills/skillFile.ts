/** What a SKILL.md file holds: simple keys and values between two lines of dashes, and the instructions after them. */
export interface SkillFile {
  fields: ReadonlyMap<string, string>
  metadata: ReadonlyMap<string, string>
  body: string
  frontMatter: boolean
  /** The fields that only other tools give a meaning. */
  sourceFields: readonly (typeof SKILL_SOURCE_FIELDS)[number][]
}

/** In the order in which they are told. */
export const SKILL_SOURCE_FIELDS = [
  'allowed-tools',
  'disallowed-tools',
  'model',
  'context',
  'agent',
  'hooks',
  'user-invocable',
  'disable-model-invocation',
  'argument-hint',
  'compatibility',
] as const

/** Reads any text; what cannot be a key and its value is passed over. */
export function parseSkillFile(source: string): SkillFile {
  const { head, body } = splitSkillFile(source)
  if (!head) return { fields: new Map(), metadata: new Map(), body, frontMatter: false, sourceFields: [] }
  const { fields, metadata, keys } = parseFrontMatter(head)
  return { fields, metadata, body, frontMatter: true, sourceFields: SKILL_SOURCE_FIELDS.filter((field) => keys.has(field)) }
}

function splitSkillFile(source: string): { head?: string[]; body: string } {
  const text = source.replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n')
  const end = text.startsWith('---\n') ? text.indexOf('\n---', 3) : -1
  if (end < 0) return { body: text }
  const rest = text.slice(end + '\n---'.length)
  return { head: text.slice(4, end).split('\n'), body: rest.slice(rest.indexOf('\n') + 1).replace(/^\n+/, '') }
}

/**
 * The lines before the instructions that say more than the application writes there itself: fields of its author or of other
 * programs, which stay with the skill.
 */
export function foreignLines(source: string): { fields: string[]; metadata: string[] } {
  const sections = sectionsOf(splitSkillFile(source).head ?? [])
  const isMetadata = ([first = '']: readonly string[]): boolean => /^metadata:\s*$/.test(first)
  const metadata = sections.filter(isMetadata).flatMap(([, ...lines]) => {
    const indent = Math.min(...lines.filter((line) => line.trim() !== '').map(indentOf))
    return sectionsOf(lines.map((line) => line.slice(indent))).filter(([first = '']) => !/^veskbot-(?:name|params|version):/.test(first)).flat()
  })
  return { fields: sections.filter((section) => !isMetadata(section) && !/^(?:name|description):/.test(section[0] ?? '')).flat(), metadata }
}

/** Each key with all that is indented below it. */
function sectionsOf(lines: readonly string[]): string[][] {
  const sections: string[][] = []
  for (const line of lines) {
    const belongs = line.trim() === '' || indentOf(line) > 0 || line.startsWith('- ')
    if (belongs) sections.at(-1)?.push(line)
    else sections.push([line])
  }
  return sections
}

const PAIR = /^([\w.-]+):(?:\s+(.*))?$/

function parseFrontMatter(lines: readonly string[]) {
  const fields = new Map<string, string>()
  const metadata = new Map<string, string>()
  const keys = new Set<string>()
  /** Where indented keys go; nothing is open between sections. */
  let section: Map<string, string> | undefined

  for (let index = 0; index < lines.length; index += 1) {
    const line = lines[index] ?? ''
    const indent = indentOf(line)
    const [, key, raw = ''] = PAIR.exec(line.trim()) ?? []
    if (key === undefined) continue
    if (indent === 0) {
      keys.add(key)
      section = undefined
      if (raw === '') {
        section = key === 'metadata' ? metadata : new Map()
        continue
      }
    }
    const target = indent === 0 ? fields : section
    if (/^[|>]-?$/.test(raw)) {
      const block: string[] = []
      while (index + 1 < lines.length && belongsToBlock(lines[index + 1] ?? '', indent)) {
        index += 1
        block.push((lines[index] ?? '').trim())
      }
      target?.set(key, block.join(raw.startsWith('|') ? '\n' : ' ').trim())
    } else target?.set(key, scalar(raw))
  }
  return { fields, metadata, keys }
}

const indentOf = (line: string): number => line.length - line.trimStart().length
const belongsToBlock = (line: string, indent: number): boolean => line.trim() === '' || indentOf(line) > indent

/** The value that a trimmed text stands for. */
export function scalar(raw: string): string {
  const inner = raw.slice(1, -1)
  if (raw.length >= 2 && raw.startsWith('"') && raw.endsWith('"')) return parseString(raw) ?? inner
  if (raw.length >= 2 && raw.startsWith("'") && raw.endsWith("'")) return inner.replaceAll("''", "'")
  const comment = raw.search(/\s#/)
  return comment < 0 ? raw : raw.slice(0, comment).trimEnd()
}

function parseString(json: string): string | undefined {
  try {
    const value: unknown = JSON.parse(json)
    return typeof value === 'string' ? value : undefined
  } catch {
    return undefined
  }
}

/** The name under which the application saved a skill wins over the one that other tools read. */
export const storedName = ({ fields, metadata }: SkillFile): string | undefined => metadata.get('veskbot-name') ?? fields.get('name')

/** Puts a text that has line breaks on one line. */
export const oneLine = (text: string): string =>
  text
    .split(/[\r\n]+/)
    .map((line) => line.trim())
    .filter(Boolean)
    .join(' ')

/** Leaves no control characters and no wide gaps. */
export const flat = (text: string): string => text.replace(/\p{Cc}+/gu, ' ').replace(/ {2,}/g, ' ').trim()
