import type { Bounds, BridgeScripts, ShellTheme } from '../api.ts'
import type { FromPage } from '../bridge/messages.ts'
import { BINDING, bridgeSources, PRIVILEGED_WORLD } from '../bridge/scripts.ts'
import type { PageTarget } from '../chromium/chromiumRun.ts'
import { PageDocument } from './pageDocument.ts'

/** What a page tells its window. */
export interface PageOwner {
  /** A new document is there, and nothing of it was heard before. */
  onDocument(): void
  onMessage(message: FromPage, document: PageDocument): void
  onPainted(): void
  onLinkRequested(url: string): void
  /** The person closes the window; true keeps it. */
  keepsOpen(): Promise<boolean>
  onCrash(): void
}

export interface PageSetup {
  bridge: BridgeScripts
  backgroundColor: string
  colorScheme: ShellTheme['source']
  headless: boolean
  /** The bridge is for documents of this origin alone. */
  origin: string
}

/** The page in one window while Chromium has it: its documents, one after the other, and what they ask for. */
export class Page {
  readonly target: PageTarget
  readonly #owner: PageOwner
  #document: { bridge: PageDocument; context: number } | undefined
  /** Where the page is about to go, by which the question before leaving differs from that before closing. */
  #leavingFor: string | undefined
  #loading: { loader: string | undefined; painted: boolean; done: PromiseWithResolvers<void> } | undefined

  constructor(target: PageTarget, owner: PageOwner) {
    this.target = target
    this.#owner = owner
  }

  get document(): PageDocument | undefined {
    return this.#document?.bridge
  }

  /** Must be done before the first document is served: scripts that arrive later miss it. */
  async prepare({ bridge, backgroundColor, colorScheme, headless, origin }: PageSetup): Promise<void> {
    const { session } = this.target
    this.#listen(origin)
    const sources = bridgeSources(bridge, origin)
    this.setBackgroundColor(backgroundColor)
    if (colorScheme !== 'system') this.setColorScheme(colorScheme)
    if (headless) session.tell('Emulation.setFocusEmulationEnabled', { enabled: true })
    await Promise.all([
      session.send('Page.enable'),
      session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: BINDING, executionContextName: PRIVILEGED_WORLD }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: sources.page }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: sources.privileged, worldName: PRIVILEGED_WORLD }),
      session.send('Runtime.runIfWaitingForDebugger'),
    ])
  }

  async load(url: string): Promise<void> {
    this.#loading?.done.reject(new Error('Another page is loaded'))
    const loading = { loader: undefined as string | undefined, painted: false, done: Promise.withResolvers<void>() }
    loading.done.promise.catch(() => {})
    this.#loading = loading
    this.target.address = withoutFragment(url)
    const { loaderId, errorText } = await this.target.session.send('Page.navigate', { url })
    if (errorText) throw new Error(errorText)
    loading.loader = loaderId
    await loading.done.promise
  }

  /** Of all displays, the primary one first. */
  async workAreas(): Promise<Bounds[]> {
    const { screenInfos } = await this.target.session.send('Emulation.getScreenInfos')
    return screenInfos
      .toSorted((one, other) => Number(other.isPrimary) - Number(one.isPrimary))
      .map(({ availLeft: x, availTop: y, availWidth: width, availHeight: height }) => ({ x, y, width, height }))
  }

  reload(): void {
    this.target.session.tell('Page.reload', {})
  }

  setColorScheme(scheme: ShellTheme['source']): void {
    const value = scheme === 'system' ? '' : scheme
    this.target.session.tell('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value }] })
  }

  setBackgroundColor(color: string): void {
    const [r = 0, g = 0, b = 0] = [1, 3, 5].map((start) => Number.parseInt(color.slice(start, start + 2), 16))
    this.target.session.tell('Emulation.setDefaultBackgroundColorOverride', { color: { r, g, b, a: 1 } })
  }

  close(): void {
    this.#endDocument()
    this.#loading?.done.reject(new Error('The page has gone'))
  }

  #listen(origin: string): void {
    const { session, id } = this.target
    session.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.name !== PRIVILEGED_WORLD || context.auxData?.['frameId'] !== id || context.origin !== origin) return
      this.#endDocument()
      this.#leavingFor = undefined
      this.#document = { bridge: new PageDocument(session, context.uniqueId), context: context.id }
      // Only a page that was used may ask before it closes; this counts as use.
      session.tell('Runtime.evaluate', { expression: '0', userGesture: true })
      this.#owner.onDocument()
    })
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      if (executionContextId === this.#document?.context) this.#endDocument()
    })
    session.on('Runtime.executionContextsCleared', () => this.#endDocument())
    session.on('Runtime.bindingCalled', ({ executionContextId, payload }) => {
      // Frames inside the page have a world and a binding of that name too.
      if (executionContextId !== this.#document?.context) return
      const { bridge } = this.#document
      const message = bridge.receive(payload)
      if (message) this.#owner.onMessage(message, bridge)
    })
    session.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => {
      if (frameId !== id) return
      if (name === 'firstPaint' || name === 'load') this.#progress(loaderId, name === 'load')
    })
    session.on('Page.frameRequestedNavigation', ({ frameId, url, disposition }) => {
      // Links that the person opens beside the page, with a key or the middle button.
      if (disposition === 'newTab' || disposition === 'newWindow') this.#owner.onLinkRequested(url)
      else if (frameId === id) this.#leavingFor = url
    })
    session.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      // Moving inside the document leaves nothing, and nobody is asked.
      const stays = navigationType === 'sameDocument' || navigationType === 'historySameDocument'
      if (frameId === id && !stays) this.#leavingFor = url
    })
    session.on('Page.navigatedWithinDocument', () => (this.#leavingFor = undefined))
    session.on('Page.javascriptDialogOpening', ({ type }) => void this.#answerDialog(type))
    session.on('Page.windowOpen', ({ url }) => this.#owner.onLinkRequested(url))
    session.on('Inspector.targetCrashed', () => {
      this.#endDocument()
      this.#owner.onCrash()
    })
  }

  #progress(loader: string, loaded: boolean): void {
    const loading = this.#loading
    // The answer to the navigation may come after the first events of its document.
    if (!loading || (loading.loader !== undefined && loading.loader !== loader) || !this.#document) return
    if (!loading.painted) this.#owner.onPainted()
    loading.painted = true
    if (!loaded) return
    this.#loading = undefined
    loading.done.resolve()
  }

  async #answerDialog(type: string): Promise<void> {
    const { session, address } = this.target
    const leavingFor = this.#leavingFor
    this.#leavingFor = undefined
    let accept = false
    if (type === 'beforeunload') {
      accept = leavingFor === undefined ? !(await this.#owner.keepsOpen()) : withoutFragment(leavingFor) === address
    }
    session.tell('Page.handleJavaScriptDialog', { accept })
  }

  #endDocument(): void {
    this.#document?.bridge.close()
    this.#document = undefined
  }
}

const withoutFragment = (url: string): string => url.replace(/#.*$/, '')
