/*
 * Keeps a window as the application sees it, while the page behind it may open, fail, crash and
 * come back. Loading waits for the one shared opening and then navigates; the opened page reports
 * documents, messages and crashes back through the owner methods, which turn them into events or
 * answers. The frame holds what concerns place, visibility and focus. Closing first asks the
 * listeners, and destroying is final: it ends the page, closes its target and tells the host.
 */
import { Emitter } from '../../base/event.ts'
import type { Bounds, Cancellable, Sender, ShellPort, ShellWindow, WindowOptions } from '../api.ts'
import type { FromPage, WindowEvent } from '../bridge/messages.ts'
import type { Chromium } from '../chromium/chromium.ts'
import type { PageContent } from '../chromium/chromiumRun.ts'
import type { Surroundings } from '../desktop/surroundings.ts'
import { systemProxy } from '../desktop/systemProxy.ts'
import type { Theme } from '../desktop/theme.ts'
import { Page, type PageOwner } from './page.ts'
import type { PageDocument } from './pageDocument.ts'
import { WindowFrame } from './windowFrame.ts'

export interface WindowHost {
  chromium: Chromium
  headless: boolean
  origin: string
  theme: Theme
  surroundings: Surroundings
  /**
   * Called as the last step of destroy, once for a window, after its closed event.
   */
  onDestroyed: (window: Window) => void
}

type Handler = (value: unknown, sender: Sender) => unknown

let lastId = 0

/** A window whose page may not be there yet, or any more: it comes when it is loaded, reloaded or shown. */
export class Window implements ShellWindow, PageOwner {
  readonly id = ++lastId
  readonly #host: WindowHost
  readonly #content: PageContent
  readonly #options: WindowOptions
  readonly #frame: WindowFrame
  readonly #readyToShow = new Emitter<void>()
  readonly #input = new Emitter<void>()
  readonly #close = new Emitter<Cancellable>()
  readonly #closed = new Emitter<void>()
  readonly #navigated = new Emitter<void>()
  readonly #link = new Emitter<string>()
  readonly #pageGone = new Emitter<string>()
  readonly onReadyToShow = this.#readyToShow.event
  readonly onInput = this.#input.event
  readonly onClose = this.#close.event
  readonly onClosed = this.#closed.event
  readonly onNavigated = this.#navigated.event
  readonly onPageGone = this.#pageGone.event
  readonly onLink: ShellWindow['onLink'] = this.#link.event
  readonly #handlers = new Map<string, Handler>()
  readonly #listeners = new Map<string, Emitter<[value: unknown, sender: Sender]>>()
  readonly #stopFollowing: () => void
  #backgroundColor: string
  /**
   * Set from the start of an opening until the page ends or the opening fails. Whoever needs the
   * page in between shares this promise, so a window never opens two at once.
   */
  #opening: Promise<Page> | undefined
  #page: Page | undefined
  /**
   * The address last asked for, kept even if its loading failed, so that the page can be loaded
   * again later. It also names the sender of messages.
   */
  #url: string | undefined
  /**
   * Stays true through reloads and crashes, so the window is announced as ready to show a single
   * time.
   */
  #painted = false
  #destroyed = false

  constructor(options: WindowOptions, host: WindowHost, content: PageContent = { folder: options.pages }) {
    if (options.titleOverlay) throw new Error('The system draws the title bar')
    this.#options = options
    this.#host = host
    this.#content = content
    this.#backgroundColor = options.backgroundColor
    this.#frame = new WindowFrame(options, host.headless)
    // Reaches a page that is already there; one that opens later gets the current source when it
    // is prepared.
    this.#stopFollowing = host.theme.onSourceChange(() => this.#page?.setColorScheme(host.theme.source))
    // Whoever loads a page hears of a failure.
    this.#open().catch(() => {})
  }

  get destroyed(): boolean {
    return this.#destroyed
  }

  get visible(): boolean {
    return this.#frame.visible
  }

  get focused(): boolean {
    return this.#frame.focused
  }

  get minimized(): boolean {
    return this.#frame.minimized
  }

  get normalBounds(): Bounds {
    return this.#frame.normalBounds
  }

  get onMove() {
    return this.#frame.onMove
  }

  get onResize() {
    return this.#frame.onResize
  }

  get onShow() {
    return this.#frame.onShow
  }

  get onHide() {
    return this.#frame.onHide
  }

  get onMinimize() {
    return this.#frame.onMinimize
  }

  get onRestore() {
    return this.#frame.onRestore
  }

  get onFocus() {
    return this.#frame.onFocus
  }

  get onBlur() {
    return this.#frame.onBlur
  }

  async load(page: string, fragment = ''): Promise<void> {
    // An empty fragment adds no '#': 'index.html' with 'part' ends in '/index.html#part', without
    // it in '/index.html'.
    const url = `${this.#host.origin}/${page}${fragment && `#${fragment}`}`
    this.#url = url
    const opened = await this.#open()
    await opened.load(url)
  }

  reload(): void {
    if (this.#page) this.#page.reload()
    else this.#loadAgain()
  }

  show(): void {
    // Looks at the opening and not at the page, so that showing a window whose first page is still
    // on its way does not start a second load.
    if (!this.#opening) this.#loadAgain()
    this.#frame.show()
  }

  hide(): void {
    this.#frame.hide()
  }

  focus(): void {
    this.show()
    this.#frame.focus()
  }

  restore(): void {
    this.#frame.restore()
  }

  setBackgroundColor(color: string): void {
    this.#backgroundColor = color
    this.#page?.setBackgroundColor(color)
  }

  setTitleOverlay(): void {
    throw new Error('The system draws the title bar')
  }

  close(): void {
    if (!this.#destroyed && !this.#askToClose()) this.destroy()
  }

  destroy(): void {
    // Both the person and the application can get here, and closing the target may report back, so
    // everything below must run once.
    if (this.#destroyed) return
    this.#destroyed = true
    // Held before the page is ended, because that clears the field and the target must still be
    // closed.
    const page = this.#page
    this.#stopFollowing()
    this.#endPage()
    page?.target.browser.tell('Target.closeTarget', { targetId: page.target.id })
    this.#closed.fire()
    this.#host.onDestroyed(this)
  }

  handle(channel: string, handler: Handler): () => void {
    this.#handlers.set(channel, handler)
    return () => {
      // A handler set later for the same channel replaces this one and must survive the removal of
      // the earlier.
      if (this.#handlers.get(channel) === handler) this.#handlers.delete(channel)
    }
  }

  on(channel: string, listener: (value: unknown, sender: Sender) => void): () => void {
    const known = this.#listeners.get(channel) ?? new Emitter()
    this.#listeners.set(channel, known)
    return known.event(([value, sender]) => listener(value, sender))
  }

  send(channel: string, value: unknown, port?: ShellPort): void {
    const document = this.#page?.document
    // Without a document the message is dropped, not kept for the next one. The port is closed, as
    // nobody will ever take it.
    if (document) document.post({ kind: 'send', channel, value }, port)
    else port?.close()
  }

  resolveProxy(url: string): Promise<string> {
    return systemProxy(url)
  }

  // What the page tells.

  onDocument(): void {
    this.#navigated.fire()
  }

  onPainted(): void {
    if (!this.#painted) this.#readyToShow.fire()
    this.#painted = true
  }

  onLinkRequested(url: string): void {
    this.#link.fire(url)
  }

  onCrash(): void {
    this.#pageGone.fire('crashed')
  }

  /**
   * Answers the page's question before it closes: true makes the page refuse the dialog and stay.
   * The window may be destroyed while the frame is looked at, and then the listeners are not asked
   * again.
   */
  async keepsOpen(): Promise<boolean> {
    await this.#frame.look()
    if (this.#destroyed) return false
    const kept = this.#askToClose()
    if (!kept) this.destroy()
    return kept
  }

  onMessage(message: FromPage, document: PageDocument): void {
    const sender: Sender = { mainFrame: true, url: this.#url ?? '' }
    switch (message.kind) {
      case 'send':
        this.#listeners.get(message.channel)?.fire([message.value, sender])
        break
      case 'request':
        void answer(document, message.id, () => {
          const handler = this.#handlers.get(message.channel)
          // Thrown inside the work, so that it travels to the page as the error of its request
          // instead of ending the message handling here.
          if (!handler) throw new Error(`Nobody answers "${message.channel}"`)
          return handler(message.value, sender)
        })
        break
      case 'file':
        // The number of the file serves as the number of the answer too.
        void answer(document, message.id, () => document.filePath(message.id))
        break
      case 'link':
        this.#link.fire(message.url)
        break
      case 'window':
        this.#onWindowEvent(message.event)
    }
  }

  #onWindowEvent(event: WindowEvent): void {
    if (event === 'input') this.#input.fire()
    else if (event === 'resize') void this.#frame.look()
    else if (event === 'screen') this.#learnWorkAreas()
    else if (event === 'dark' || event === 'light') this.#host.theme.report(event === 'dark')
    else this.#frame.pageFocus(event === 'focus')
  }

  #askToClose(): boolean {
    let cancelled = false
    // One listener that cancels is enough. It must do so before fire returns, since the result is
    // read straight after; a later cancel changes nothing.
    this.#close.fire({ cancel: () => (cancelled = true) })
    return cancelled
  }

  #open(): Promise<Page> {
    this.#opening ??= this.#openPage().catch((error: unknown) => {
      // Forgets the failed attempt, so that the next load or show tries afresh instead of getting
      // the old error.
      this.#opening = undefined
      throw error
    })
    return this.#opening
  }

  async #openPage(): Promise<Page> {
    const { chromium, headless, origin, theme } = this.#host
    const target = await chromium.open({ ...this.#frame.placement, content: this.#content })
    const page = new Page(target, this)
    target.onGone = (reason) => this.#onGone(reason)
    // Destroyed while Chromium was still opening the target: destroy found no page to close then,
    // so it is done here.
    if (this.#destroyed) {
      target.browser.tell('Target.closeTarget', { targetId: target.id })
      throw new Error('The window was closed')
    }
    this.#page = page
    // Not awaited here but left on the target as a promise. The page registers its listeners
    // before its first wait, so they are in place when this call returns.
    target.prepared = page.prepare({
      bridge: this.#options.bridge,
      backgroundColor: this.#backgroundColor,
      colorScheme: theme.source,
      headless,
      origin,
    })
    // Keeps a failure from counting as unhandled; whoever awaits the promise itself still gets it.
    target.prepared.catch(() => {})
    this.#frame.attach(target).catch(() => {})
    this.#learnWorkAreas()
    return page
  }

  #learnWorkAreas(): void {
    // What is learnt here is shared through the surroundings, which is how an overlay finds its
    // place. If the page goes before it answers, the former areas stay.
    if (!this.#host.headless) this.#page?.workAreas().then((workAreas) => this.#host.surroundings.learn({ workAreas }), () => {})
  }

  #loadAgain(): void {
    const url = this.#url
    // A window that was never told an address just gets its page opened, with nothing loaded into
    // it.
    this.#open().then((page) => (url === undefined ? undefined : page.load(url))).catch(() => this.#pageGone.fire('launch-failed'))
  }

  #onGone(reason: 'closed' | 'crashed'): void {
    // The window's own destroy closes the target too, and that must not raise the question again.
    if (this.#destroyed) return
    // Comes before the listeners are told, so that one which shows the window at once starts a new
    // page and not the dead one.
    this.#endPage()
    if (reason === 'crashed') this.#pageGone.fire(reason)
    // Closed without a question, a window that is to stay comes back when it is shown.
    else if (!this.#askToClose()) this.destroy()
  }

  #endPage(): void {
    // Also rejects a load still under way, which would otherwise wait for a paint that never
    // comes.
    this.#page?.close()
    this.#page = undefined
    this.#opening = undefined
    this.#frame.detach()
  }
}

/**
 * Runs the work and posts exactly one answer under the given number. Awaiting inside the try turns
 * a thrown error and a rejected promise alike into an error text. If the document has gone
 * meanwhile, the answer reaches nobody.
 */
async function answer(document: PageDocument, id: number, work: () => unknown): Promise<void> {
  try {
    document.post({ kind: 'answer', id, value: await work() })
  } catch (error) {
    document.post({ kind: 'answer', id, error: error instanceof Error ? error.message : String(error) })
  }
}
