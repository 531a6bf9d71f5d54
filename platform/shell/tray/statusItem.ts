/*
 * Offers a tray icon on the session bus: it connects, tells the desktop's watcher its object path,
 * and from then on answers what the bar asks. The setters keep the new value and send a signal
 * that it changed; the bar then fetches it, and the answer is built from the current fields.
 * Values set before the bus is open are therefore not lost. Calls about the menu go on to
 * TrayMenu, which reports back when the menu is about to open.
 */
import { Emitter } from '../../base/event.ts'
import type { MenuItem, ShellTray } from '../api.ts'
import type { BusVariant } from '../dbus/codec.ts'
import { type BusBody, type BusMessage, emptyBody, SessionBus } from '../dbus/sessionBus.ts'
import { TrayMenu } from './trayMenu.ts'

const ITEM = { path: '/StatusNotifierItem', interface: 'org.kde.StatusNotifierItem' }
const MENU = { path: '/StatusNotifierMenu', interface: 'com.canonical.dbusmenu' }
const WATCHER = 'org.kde.StatusNotifierWatcher'
const PROPERTIES = 'org.freedesktop.DBus.Properties'

/** An icon in the bar of a Linux desktop, which asks for what it shows. Where no bar takes icons, nobody asks. */
export class StatusItem implements ShellTray {
  readonly #name: string
  readonly #aboutToShow = new Emitter<void>()
  readonly onAboutToShow = this.#aboutToShow.event
  readonly #click = new Emitter<void>()
  readonly onClick = this.#click.event
  readonly #menu = new TrayMenu(() => this.#aboutToShow.fire())
  #image = ''
  #toolTip = ''
  #bus: SessionBus | undefined
  #destroyed = false

  constructor(name: string, address: string) {
    this.#name = name
    // Without a bus there is no bar either.
    this.#join(address).catch(() => {})
  }

  setImage(path: string): void {
    this.#image = path
    this.#bus?.signal({ ...ITEM, member: 'NewIcon' })
  }

  setToolTip(text: string): void {
    this.#toolTip = text
    this.#bus?.signal({ ...ITEM, member: 'NewToolTip' })
  }

  setMenu(menu: readonly MenuItem[]): void {
    this.#menu.set(menu)
    // The menu has to be set first, as that raises the revision sent here. The 0 is the id of the
    // menu's root, so the whole layout counts as changed.
    this.#bus?.signal({ ...MENU, member: 'LayoutUpdated' }, { signature: 'ui', values: [this.#menu.revision, 0] })
  }

  /** The desktop removes the icon of whoever leaves the bus. */
  destroy(): void {
    // If the bus is still being opened there is nothing to close yet; #join sees this flag and
    // closes it.
    this.#destroyed = true
    this.#bus?.close()
  }

  async #join(address: string): Promise<void> {
    const bus = await SessionBus.open(address, {
      answer: (call) => this.#answer(call),
      // The bar has started, or has started anew.
      signalled: ({ member, body }) => {
        // The third value is the name's new owner, so a bar that leaves causes no registration.
        if (member === 'NameOwnerChanged' && body[2] !== '') this.#register()
      },
    })
    if (this.#destroyed) return bus.close()
    this.#bus = bus
    // Listening comes before the first registration. The other way round, a bar that started
    // between the two would never hear of this icon.
    await bus.listen(`sender='org.freedesktop.DBus',member='NameOwnerChanged',arg0='${WATCHER}'`)
    this.#register()
  }

  #register(): void {
    const registration = { destination: WATCHER, path: '/StatusNotifierWatcher', interface: WATCHER, member: 'RegisterStatusNotifierItem' }
    // Fails while there is no watcher, which is no harm: its arrival is signalled and leads here
    // again.
    this.#bus?.call(registration, { signature: 's', values: [ITEM.path] }).catch(() => {})
  }

  #answer(call: BusMessage): BusBody | undefined {
    // Must come first, since the item and the menu are both asked for properties through this one
    // interface; #property tells them apart by path.
    if (call.interface === PROPERTIES) return this.#property(call)
    if (call.path === MENU.path) return this.#menu.answer(call)
    // All four are acknowledged, but only Activate counts as a click.
    if (call.path !== ITEM.path || !['Activate', 'SecondaryActivate', 'ContextMenu', 'Scroll'].includes(call.member)) return undefined
    if (call.member === 'Activate') this.#click.fire()
    return emptyBody
  }

  /**
   * The first value of the body, the interface asked about, is skipped: names are looked up by
   * path alone.
   */
  #property({ path, member, body: [, name] }: BusMessage): BusBody | undefined {
    const known = path === MENU.path ? menuProperties : path === ITEM.path ? this.#properties() : {}
    if (member === 'GetAll') return { signature: 'a{sv}', values: [Object.entries(known)] }
    // The check for own names keeps one such as "constructor" from finding what every object
    // inherits.
    const value = member === 'Get' && typeof name === 'string' && Object.hasOwn(known, name) ? known[name] : undefined
    return value && { signature: 'v', values: [value] }
  }

  #properties(): Readonly<Record<string, BusVariant>> {
    return {
      Category: text('ApplicationStatus'),
      Id: text(this.#name),
      Title: text(this.#name),
      Status: text('Active'),
      IconName: text(this.#image),
      ToolTip: { type: '(sa(iiay)ss)', value: ['', [], this.#toolTip, ''] },
      // Either button opens the menu.
      ItemIsMenu: { type: 'b', value: true },
      Menu: { type: 'o', value: MENU.path },
    }
  }
}

/**
 * Has to stand above menuProperties, which calls it while the module loads.
 */
const text = (value: string): BusVariant => ({ type: 's', value })

const menuProperties: Readonly<Record<string, BusVariant>> = {
  Version: { type: 'u', value: 3 },
  Status: text('normal'),
  TextDirection: text('ltr'),
}
