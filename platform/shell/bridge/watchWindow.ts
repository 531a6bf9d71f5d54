import type { WindowEvent } from './messages.ts'

interface PageLink {
  href: string
  target: string
  download: string
}

interface KeyState {
  ctrlKey: boolean
  metaKey: boolean
  shiftKey: boolean
}

/** The events that are listened to, as far as they are read. */
interface PageEvents {
  focus: Event
  blur: Event
  resize: Event
  pointerdown: Event
  pointermove: Event
  wheel: Event
  beforeunload: Event
  keydown: Event & KeyState & { key: string }
  click: Event & KeyState & { button: number }
  auxclick: Event & KeyState & { button: number }
  dragover: Event & { dataTransfer: { types: readonly string[] } | null }
  drop: Event & { dataTransfer: { types: readonly string[] } | null }
  change: Event & { matches: boolean }
  navigate: Event & { navigationType: string; downloadRequest: string | null; destination: { sameDocument: boolean } }
}

interface PageTarget {
  addEventListener<Type extends keyof PageEvents>(type: Type, listener: (event: PageEvents[Type]) => void, options?: object): void
}

declare const window: PageTarget & { screen: PageTarget; navigation?: PageTarget; matchMedia(query: string): PageTarget & { matches: boolean } }
declare const document: { hasFocus(): boolean }
declare const Element: new () => { closest(selector: string): PageLink | null }

/**
 * Reports what only the page sees of its window, and keeps it an application's window where a browser would do something
 * of its own. Put into pages as its source text, it refers to nothing outside itself.
 */
export function watchWindow(report: (event: WindowEvent) => void, openLink: (url: string) => void): void {
  const INPUT_EVERY_MS = 1_000
  for (const type of ['focus', 'blur', 'resize'] as const) window.addEventListener(type, () => report(type))
  if (document.hasFocus()) report('focus')
  let lastInput = -INPUT_EVERY_MS
  for (const type of ['pointerdown', 'pointermove', 'keydown', 'wheel'] as const) {
    window.addEventListener(type, () => {
      if (performance.now() - lastInput < INPUT_EVERY_MS) return
      lastInput = performance.now()
      report('input')
    }, { capture: true, passive: true })
  }

  // Of another size, or with another part of it taken by the desktop.
  window.screen.addEventListener('change', () => report('screen'))

  const appearance = window.matchMedia('(prefers-color-scheme: dark)')
  report(appearance.matches ? 'dark' : 'light')
  appearance.addEventListener('change', ({ matches }) => report(matches ? 'dark' : 'light'))

  // Asks the process before the window closes, which may keep it.
  window.addEventListener('beforeunload', (event) => event.preventDefault())

  // Links that open beside the page are told instead, before a browser window appears for them.
  for (const type of ['click', 'auxclick'] as const) {
    window.addEventListener(type, (event) => {
      const link = event.target instanceof Element ? event.target.closest('a[href]') : null
      if (!link || link.download || event.defaultPrevented || event.button > 1) return
      if (link.target !== '_blank' && event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey) return
      event.preventDefault()
      openLink(link.href)
    })
  }
  // Other links would leave the document, unless they only download.
  window.navigation?.addEventListener('navigate', (event) => {
    const leaves = event.navigationType !== 'reload' && event.downloadRequest === null && !event.destination.sameDocument
    if (leaves) event.preventDefault()
  })
  // These keys would open a browser's window or tab.
  window.addEventListener('keydown', (event) => {
    if ((event.ctrlKey || event.metaKey) && (event.key === 'n' || event.key === 't')) event.preventDefault()
  })
  // A dropped file that the page doesn't take would be opened in its place.
  for (const type of ['dragover', 'drop'] as const) {
    window.addEventListener(type, (event) => {
      if (event.dataTransfer?.types.includes('Files')) event.preventDefault()
    })
  }
}
