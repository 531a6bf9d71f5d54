import { words, type X11Connection } from './connection.ts'

const CREATED = 16
const PROPERTY_CHANGED = 28
const CHILDREN = 0x80000
const PROPERTIES = 0x400000
const EVENT_MASK = 0x800
const UNMANAGED = 0x200
const WM_CLASS = 67

export interface Size {
  width: number
  height: number
}

/** Takes the window of a program as it is made, and keeps it from the window manager: it gets no frame and no keyboard. */
export class OverlayWindow {
  readonly #display: X11Connection
  readonly #id: number
  /** Of the extension that cuts windows to a form. */
  readonly #shape: number
  readonly #pixels: number
  #rectangles: readonly Rectangle[] = []

  /** `className` is what the program tells the window manager; `width` is that of the window as the program counts it. */
  static async take(display: X11Connection, className: string, width: number): Promise<OverlayWindow> {
    const extension = await display.ask(98, 0, Buffer.concat([Buffer.from([5, 0, 0, 0]), Buffer.from('SHAPE')]))
    if (!extension?.readUInt8(8)) throw new Error('The X display has no shapes')
    const [shape, shapeChanged] = [extension.readUInt8(9), extension.readUInt8(10)]
    const { promise, resolve, reject } = Promise.withResolvers<number>()
    const check = async (window: number): Promise<void> => {
      const property = await display.ask(20, 0, words(window, WM_CLASS, 0, 0, 256))
      if (!property?.subarray(32).toString('latin1').includes(`\0${className}\0`)) return
      // The small windows that a program has for itself are of its class, too.
      const geometry = await display.ask(14, 0, words(window))
      if (geometry && geometry.readUInt16LE(16) >= width) resolve(window)
    }
    const stop = display.onEvent(({ kind, bytes }) => {
      if (kind === CREATED) {
        const window = bytes.readUInt32LE(8)
        display.tell(2, 0, words(window, EVENT_MASK, PROPERTIES))
        void check(window)
      } else if (kind === PROPERTY_CHANGED && bytes.readUInt32LE(8) === WM_CLASS) void check(bytes.readUInt32LE(4))
    })
    const forget = display.onClose(() => reject(new Error('The X display has gone')))
    display.tell(2, 0, words(display.root, EVENT_MASK, CHILDREN))
    try {
      const id = await promise
      display.tell(2, 0, words(id, UNMANAGED, 1))
      const geometry = await display.ask(14, 0, words(id))
      const overlay = new OverlayWindow(display, id, shape, (geometry?.readUInt16LE(16) ?? width) / width)
      overlay.hide()
      // Whenever its place changes, the program gives its window the usual form again.
      display.tell(shape, 6, words(id, 1))
      display.onEvent(({ kind, bytes }) => {
        if (kind === shapeChanged && bytes.readUInt32LE(4) === id && !bytes.readUInt8(20)) overlay.#cut()
      })
      return overlay
    } finally {
      stop()
      forget()
      display.tell(2, 0, words(display.root, EVENT_MASK, 0))
    }
  }

  private constructor(display: X11Connection, id: number, shape: number, pixels: number) {
    this.#display = display
    this.#id = id
    this.#shape = shape
    this.#pixels = pixels
  }

  move(x: number, y: number): void {
    this.#display.tell(12, 0, words(this.#id, 3, x * this.#pixels, y * this.#pixels))
  }

  /** Leaves of the window what lies in the middle of its upper edge, with round corners, above all other windows. */
  show({ width, height }: Size, windowWidth: number, radius: number): void {
    const scaled = [(windowWidth - width) / 2, width, height, radius].map((length) => Math.round(length * this.#pixels))
    const [left = 0, ...size] = scaled
    this.#rectangles = roundedRows(size).map(([x, y, w, h]) => [left + x, y, w, h])
    this.#cut()
    this.#display.tell(12, 0, words(this.#id, 0x40, 0))
  }

  /** Nothing of the window is left to see or to press; its page goes on. */
  hide(): void {
    this.#rectangles = []
    this.#cut()
  }

  #cut(): void {
    const body = Buffer.alloc(12 + this.#rectangles.length * 8)
    body.writeUInt32LE(this.#id, 4)
    for (const [index, [x, y, width, height]] of this.#rectangles.entries()) {
      const place = 12 + index * 8
      body.writeInt16LE(x, place)
      body.writeInt16LE(y, place + 2)
      body.writeUInt16LE(width, place + 4)
      body.writeUInt16LE(height, place + 6)
    }
    this.#display.tell(this.#shape, 1, body)
  }
}

type Rectangle = readonly [x: number, y: number, width: number, height: number]

function roundedRows([width = 0, height = 0, wanted = 0]: readonly number[]): Rectangle[] {
  const radius = Math.min(wanted, Math.floor(height / 2), Math.floor(width / 2))
  const corners = Array.from({ length: radius }, (_, row) => {
    const inset = Math.round(radius - Math.sqrt(radius ** 2 - (radius - row - 0.5) ** 2))
    return [row, height - 1 - row].map((y): Rectangle => [inset, y, width - 2 * inset, 1])
  })
  return [[0, radius, width, height - 2 * radius], ...corners.flat()]
}
