import { strFromU8, unzipSync } from 'fflate'
import { parseDocument } from 'htmlparser2'

/** An element of a part; what stands between elements is one, too, with just its text. */
export interface Element {
  readonly name: string
  readonly attributes: Readonly<Record<string, string>>
  readonly children: readonly Element[]
  readonly text: string
}

/** No document needs more of what is read of it. A small archive can hold far more than fits the memory. */
const MAX_PART = 32 * 1024 * 1024
const MAX_TOTAL = 64 * 1024 * 1024

/** The parts of an Office document that hold what people wrote. */
export class OfficeParts {
  readonly #files: Readonly<Record<string, Uint8Array>>

  constructor(document: Uint8Array) {
    let total = 0
    this.#files = unzipSync(document, {
      filter: ({ name, originalSize }) => {
        if (!/\.(?:xml|rels)$/i.test(name)) return false
        total += originalSize
        if (originalSize > MAX_PART || total > MAX_TOTAL) throw new Error('office_too_large')
        return true
      },
    })
  }

  get names(): string[] {
    return Object.keys(this.#files)
  }

  /** The root of a part; nothing where there is none. */
  read(path: string): Element | undefined {
    const bytes = this.#files[path]
    if (!bytes) return undefined
    return parseDocument(strFromU8(bytes), { xmlMode: true }).children.map(elementOf).find(({ name }) => name !== '' && !name.startsWith('?'))
  }

  /** Where the parts lie that a part names, by the names that it uses. */
  links(path: string): ReadonlyMap<string, string> {
    const folder = path.slice(0, path.lastIndexOf('/') + 1)
    const links = this.read(`${folder}_rels/${path.slice(folder.length)}.rels`)
    return new Map(links?.children.map(({ attributes: { Id = '', Target = '' } }) => [Id, new URL(Target, `file:///${folder}`).pathname.slice(1)]))
  }
}

type Node = ReturnType<typeof parseDocument>['children'][number]

/** Without the prefix of its name, which each program may choose. */
function elementOf(node: Node): Element {
  const isElement = 'attribs' in node
  return {
    name: isElement ? localName(node.name) : '',
    // Of two attributes with one name, the one with a prefix leads to another part.
    attributes: isElement ? Object.fromEntries(Object.entries(node.attribs).sort(([one], [other]) => Number(one.includes(':')) - Number(other.includes(':'))).map(([name, value]) => [localName(name), value])) : {},
    children: 'children' in node ? node.children.map(elementOf) : [],
    text: 'data' in node && node.type === 'text' ? node.data : '',
  }
}

const localName = (name: string): string => name.slice(name.indexOf(':') + 1)

export const child = (element: Element | undefined, ...names: readonly string[]): Element | undefined =>
  names.reduce((found, name) => found?.children.find((each) => each.name === name), element)

export const all = (element: Element | undefined, name: string): Element[] => element?.children.filter((each) => each.name === name) ?? []

/** All of that name below it, however deep. */
export const below = (element: Element | undefined, name: string): Element[] =>
  element?.children.flatMap((each) => (each.name === name ? [each] : below(each, name))) ?? []

/** What is written in the elements of that name. */
export const written = (element: Element): string => element.text || element.children.map(written).join('')
