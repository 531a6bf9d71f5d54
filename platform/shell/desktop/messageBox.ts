/*
 * Shows a message box as an HTML page in a small window and resolves to the index of the chosen
 * button. showMessage estimates the height from the text, opens the window and waits for a choice
 * or for the window to close. The page built by page holds the buttons, and listen, which runs
 * inside it, sends back the index of the one clicked. Every other ending gives cancelId.
 */
import type { MessageBox, ShellWindow, WindowOptions } from '../api.ts'

const WIDTH = 480
const CHARACTERS_PER_LINE = 56
const LINE_HEIGHT = 21
const BUTTON_HEIGHT = 41
/** Of all labels together, which then still fit beside each other. */
const CHARACTERS_PER_ROW = 36

/** A small window of our own: no system has a message box with any number of buttons and free labels on them. */
export async function showMessage(
  box: MessageBox,
  dark: boolean,
  open: (options: Omit<WindowOptions, 'pages'>, html: string) => ShellWindow,
): Promise<number> {
  // A signal that has already aborted fires no further event, so the listener below would never
  // run.
  if (box.signal?.aborted) return box.cancelId
  const window = open({
    title: box.title,
    width: WIDTH,
    height: 130 + lines(box) * LINE_HEIGHT + (areStacked(box) ? (box.buttons.length - 1) * BUTTON_HEIGHT : 0),
    backgroundColor: dark ? '#202020' : '#ffffff',
    bridge: { page: '', privileged: `(${String(listen)})(shellBridge, ${box.cancelId})`, argv: [] },
  }, page(box))
  const { promise, resolve } = Promise.withResolvers<number>()
  window.on('choose', (index) => resolve(Number(index)))
  // An abort, a lost page and a failed load don't settle the promise themselves. They destroy the
  // window and rely on this handler. After a choice it changes nothing, since a promise settles
  // once.
  window.onClosed(() => resolve(box.cancelId))
  window.onPageGone(() => window.destroy())
  const abort = (): void => window.destroy()
  box.signal?.addEventListener('abort', abort, { once: true })
  window.load('message').then(() => window.focus(), () => window.destroy())
  const index = await promise
  // The signal may outlive the box, and a later abort should not reach for a window that is gone.
  box.signal?.removeEventListener('abort', abort)
  window.destroy()
  return index
}

/**
 * These describe the page's globals for listen. Inside showMessage, window is the local shell
 * window instead.
 */
declare const window: EventTarget
declare const document: {
  querySelectorAll(selector: 'button'): Iterable<EventTarget>
  addEventListener(type: 'keydown', listener: (event: { key: string }) => void): void
}

/** Runs in the page's privileged world. */
function listen(bridge: { send(channel: string, value: number): void }, cancelId: number): void {
  // listen travels to the page as source text, so it may use only its parameters and the page's
  // globals, not constants or helpers of this module.
  const choose = (index: number): void => bridge.send('choose', index)
  // The document has no content yet when bridges start.
  window.addEventListener('DOMContentLoaded', () => {
    // The position in the document equals the index in box.buttons, because page writes the
    // buttons in that order.
    for (const [index, button] of [...document.querySelectorAll('button')].entries()) {
      button.addEventListener('click', () => choose(index))
    }
  })
  document.addEventListener('keydown', ({ key }) => {
    if (key === 'Escape') choose(cancelId)
  })
}

/**
 * The added 1 lets an empty line count as one; it also makes a line of exactly 56 characters count
 * as two. A missing detail still adds one line.
 */
const lines = ({ message, detail = '' }: MessageBox): number =>
  `${message}\n${detail}`.split('\n').reduce((total, line) => total + Math.ceil((line.length + 1) / CHARACTERS_PER_LINE), 0)

/**
 * Three labels of 15 characters make 45, more than 36, so they are stacked and the window grows by
 * two button heights, 82.
 */
const areStacked = ({ buttons }: MessageBox): boolean => buttons.join('').length > CHARACTERS_PER_ROW

/**
 * One pass replaces all four characters, so the ampersands it writes are not escaped again: "<"
 * becomes "&#60;".
 */
const escape = (text: string): string => text.replaceAll(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`)

function page(box: MessageBox): string {
  const { title, message, detail, buttons, defaultId } = box
  const choices = buttons.map((label, index) => `<button${index === defaultId ? ' autofocus' : ''}>${escape(label)}</button>`)
  return `<!doctype html><meta charset="utf-8"><title>${escape(title)}</title><style>
    :root { color-scheme: light dark; font: 14px/1.5 system-ui, sans-serif }
    body { margin: 0; padding: 20px 24px; min-height: 100vh; box-sizing: border-box; display: flex; flex-direction: column }
    main { flex: 1; white-space: pre-wrap; overflow-wrap: anywhere }
    p { margin: 0 0 8px } p + p { opacity: .75 }
    footer { display: flex; justify-content: flex-end; gap: 8px${areStacked(box) ? '; flex-direction: column' : ''} }
    button { font: inherit; font-weight: 500; padding: 6px 18px; min-width: 88px; border: 0; border-radius: 999px }
    button { background: light-dark(#ececec, #333); color: light-dark(#141414, #f0f0f0) }
    button[autofocus] { background: light-dark(#141414, #f0f0f0); color: light-dark(#fff, #141414) }
    button:hover { opacity: .85 } button:focus-visible { outline: 2px solid light-dark(#0c64c1, #5aa9ff); outline-offset: 2px }
  </style><main><p>${escape(message)}</p>${detail ? `<p>${escape(detail)}</p>` : ''}</main><footer>${choices.join('')}</footer>`
}
