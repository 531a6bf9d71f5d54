/*
 * Numbers the items of a menu and answers the desktop's calls about them: layout, properties,
 * clicks and the notice that it is about to open. One map from id to entry serves all of these. It
 * holds the current menu and the items of the one before, so a click in a menu that is still open
 * finds its item after a replacement.
 */
import type { MenuItem } from '../api.ts'
import type { BusBody, BusMessage } from '../dbus/sessionBus.ts'
import type { BusValue, BusVariant } from '../dbus/codec.ts'

interface Entry {
  readonly id: number
  readonly item: MenuItem
  readonly children: readonly Entry[]
}

const NODE = '(ia{sv}av)'
/**
 * Items count up from 1, so none can take the root's id.
 */
const ROOT = 0

/** A menu as the desktop asks for it, piece by piece. */
export class TrayMenu {
  readonly #onAboutToShow: () => void
  #entries = new Map<number, Entry>()
  #lastId = ROOT
  revision = 0

  constructor(onAboutToShow: () => void) {
    this.#onAboutToShow = onAboutToShow
    this.set([])
  }

  set(menu: readonly MenuItem[]): void {
    const shown = this.#entries.get(ROOT)
    this.#entries = new Map()
    // One that is open still does what it says when the next one has come already.
    if (shown) this.#keep(shown)
    // Comes after the old menu, because both roots have the id 0 and the later one wins. In the
    // other order the desktop would go on getting the old layout.
    this.#keep({ id: ROOT, item: {}, children: menu.map((item) => this.#enter(item)) })
    this.revision++
  }

  answer({ member, body: [first, second] }: BusMessage): BusBody | undefined {
    switch (member) {
      case 'GetLayout': {
        const entry = this.#entries.get(Number(first))
        return entry && { signature: `u${NODE}`, values: [this.revision, layout(entry, Number(second))] }
      }
      case 'GetGroupProperties': {
        // No ids means every kept entry; ids that are not known drop out.
        const ids = Array.isArray(first) && first.length > 0 ? first : [...this.#entries.keys()]
        const known = ids.flatMap((id) => this.#entries.get(Number(id)) ?? [])
        return { signature: 'a(ia{sv})', values: [known.map((entry) => [entry.id, properties(entry)])] }
      }
      case 'GetProperty': {
        const entry = this.#entries.get(Number(first))
        const property = entry && properties(entry).find(([name]) => name === second)
        return property && { signature: 'v', values: [property[1]] }
      }
      case 'Event':
        this.#happened(first, second)
        return { signature: '', values: [] }
      case 'EventGroup':
        for (const event of Array.isArray(first) ? first : []) if (Array.isArray(event)) this.#happened(event[0], event[1])
        return { signature: 'ai', values: [[]] }
      case 'AboutToShow':
        if (first === ROOT) this.#onAboutToShow()
        // False says that the layout need not be fetched again: a listener that sets a new menu
        // has that announced by its own signal.
        return { signature: 'b', values: [false] }
      case 'AboutToShowGroup':
        if (Array.isArray(first) && first.includes(ROOT)) this.#onAboutToShow()
        return { signature: 'aiai', values: [[], []] }
      default:
        return undefined
    }
  }

  #happened(id: BusValue | undefined, event: BusValue | undefined): void {
    const { item } = this.#entries.get(Number(id)) ?? {}
    // An unknown id has no item and does nothing, nor does a disabled item.
    if (event === 'clicked' && item?.enabled !== false) item?.click?.()
  }

  /** No id is given twice, so that a click always finds what the person saw. */
  #enter(item: MenuItem): Entry {
    // The parent takes its number before its children: A, B with C inside, then D become 1, 2, 3
    // and 4.
    return { id: ++this.#lastId, item, children: (item.submenu ?? []).map((child) => this.#enter(child)) }
  }

  #keep(entry: Entry): void {
    this.#entries.set(entry.id, entry)
    for (const child of entry.children) this.#keep(child)
  }
}

function layout(entry: Entry, depth: number): BusValue[] {
  // Depth 1 gives the direct children only. From -1 it counts down without ever meeting 0, so the
  // whole tree is given.
  const children = depth === 0 ? [] : entry.children.map((child): BusVariant => ({ type: NODE, value: layout(child, depth - 1) }))
  return [entry.id, properties(entry), children]
}

/**
 * Only what differs from the protocol's defaults is listed: an enabled item, for example, says
 * nothing about it.
 */
function properties({ item: { label, enabled, separator }, children }: Entry): [string, BusVariant][] {
  const found: [string, BusVariant][] = []
  if (separator) found.push(['type', { type: 's', value: 'separator' }])
  // A single underscore would mark the letter after it as the item's key.
  if (label !== undefined) found.push(['label', { type: 's', value: label.replaceAll('_', '__') }])
  if (enabled === false) found.push(['enabled', { type: 'b', value: false }])
  if (children.length > 0) found.push(['children-display', { type: 's', value: 'submenu' }])
  return found
}
