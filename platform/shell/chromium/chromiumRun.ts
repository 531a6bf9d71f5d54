import { spawn } from 'node:child_process'
import { once } from 'node:events'

import type { Protocol } from 'devtools-protocol'

import { sleep } from '../../base/wait.ts'
import type { DevTools, Session } from './devTools.ts'
import { findChromium } from './find.ts'
import { launchChromium, type RunningChromium, superuserSwitches } from './launch.ts'
import { servePage, serveText } from './servePage.ts'

export interface RunOptions {
  profile: string
  headless: boolean
  /** The made-up address of the application's pages. It is stable, so that their local storage is. */
  origin: string
  switches?: readonly string[]
}

export interface PageOptions {
  width: number
  height: number
  x?: number
  y?: number
  content: PageContent
}

/** The folder behind the application's address, or the whole of a page that needs nothing else. */
export type PageContent = { folder: string } | { html: string }

/** A page in a window of its own. */
export interface PageTarget {
  id: string
  session: Session
  browser: Session
  /** The only document that the page may load. */
  address: string | undefined
  readonly content: PageContent
  /** Documents are served when this has settled. */
  prepared: Promise<unknown>
  /** Called when the page, or the whole of Chromium, has gone unasked. */
  onGone: (reason: 'closed' | 'crashed') => void
}

interface ExpectedPage {
  content: PageContent
  page: PromiseWithResolvers<PageTarget>
}

const CLOSE_MS = 5_000

/** What a window opens with. The page that it is opened for replaces it, mostly before it is seen. */
const EMPTY_PAGE = 'data:,'

/** One life of a Chromium: its pages, and what they load. */
export class ChromiumRun {
  readonly firstPage: Promise<PageTarget>
  readonly ended: Promise<void>
  readonly #options: RunOptions
  readonly #executable: string
  readonly #devTools: DevTools
  readonly #kill: () => void
  readonly #pages = new Map<string, PageTarget>()
  readonly #expected: ExpectedPage[] = []
  /** Frames and workers ask under numbers of their own, and all windows of an application show pages of one folder. */
  #folder: string | undefined

  static async start(options: RunOptions, first: PageOptions): Promise<ChromiumRun> {
    const executable = findChromium()
    if (!executable) throw new Error('Chromium is not installed')
    const running = await launchChromium({
      executable,
      profile: options.profile,
      headless: options.headless,
      page: EMPTY_PAGE,
      openPort: process.env['VESKBOT_DEVTOOLS'] === '1',
      switches: [...placement(first), ...(options.switches ?? [])],
    })
    return new ChromiumRun(options, executable, running, first.content)
  }

  private constructor(options: RunOptions, executable: string, running: RunningChromium, content: PageContent) {
    this.#options = options
    this.#executable = executable
    this.#devTools = running.devTools
    this.#kill = running.kill
    this.firstPage = this.#expect(content).page.promise
    this.ended = running.ended
    void running.ended.then(() => this.#gone())
    this.#listen(running.devTools.browser)
  }

  open(options: PageOptions): Promise<PageTarget> {
    const expected = this.#expect(options.content)
    this.#openWindow(options).catch((error: unknown) => {
      // Else the next window's page would be taken for this one's.
      const place = this.#expected.indexOf(expected)
      if (place >= 0) this.#expected.splice(place, 1)
      expected.page.reject(error)
    })
    return expected.page.promise
  }

  async close(): Promise<void> {
    this.#devTools.browser.tell('Browser.close')
    const inTime = new AbortController()
    sleep(CLOSE_MS, inTime.signal).then(this.#kill, () => {})
    await this.ended
    inTime.abort()
  }

  async #openWindow(options: PageOptions): Promise<void> {
    if (this.#options.headless) {
      const { width, height } = options
      await this.#devTools.browser.send('Target.createTarget', { url: EMPTY_PAGE, width, height, newWindow: true })
      return
    }
    // A second Chromium on the same profile hands its window to the first: the only way to one without an address bar.
    const switches = [`--user-data-dir=${this.#options.profile}`, `--app=${EMPTY_PAGE}`, ...placement(options), ...superuserSwitches()]
    await once(spawn(this.#executable, switches, { stdio: 'ignore' }), 'spawn')
  }

  #expect(content: PageContent): ExpectedPage {
    const expected = { content, page: Promise.withResolvers<PageTarget>() }
    this.#expected.push(expected)
    if ('folder' in content) this.#folder = content.folder
    return expected
  }

  #listen(browser: Session): void {
    browser.on('Target.attachedToTarget', (event) => this.#attached(browser, event))
    browser.on('Target.detachedFromTarget', ({ sessionId }) => {
      const session = this.#devTools.session(sessionId)
      this.#devTools.endSession(sessionId)
      const page = [...this.#pages.values()].find((one) => one.session === session)
      if (!page) return
      this.#pages.delete(page.id)
      page.onGone('closed')
    })
    browser.on('Fetch.requestPaused', (request) => {
      // Whoever asked has gone when the page ends before it is prepared.
      this.#answer(browser, request).catch(() => {})
    })
    browser.tell('Fetch.enable', {
      patterns: [{ urlPattern: `${this.#options.origin}/*` }, { urlPattern: '*', resourceType: 'Document' }],
    })
    browser.tell('Target.setAutoAttach', {
      autoAttach: true,
      // Stopped before its first request, an unwanted window can be closed unseen.
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    })
  }

  #attached(browser: Session, { sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent): void {
    const { targetId: id, openerId, url } = targetInfo
    const expected = openerId || url.startsWith('chrome:') ? undefined : this.#expected.shift()
    const session = this.#devTools.session(sessionId)
    if (!expected) {
      // Its opener stands still until it goes on. Nothing is loaded in it: addresses outside the application are refused.
      session.tell('Runtime.runIfWaitingForDebugger')
      browser.tell('Target.closeTarget', { targetId: id })
      return
    }
    const { content } = expected
    const page: PageTarget = { id, session, browser, content, address: undefined, prepared: Promise.resolve(), onGone() {} }
    this.#pages.set(id, page)
    expected.page.resolve(page)
  }

  async #answer(browser: Session, { requestId, request, resourceType, frameId }: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const page = this.#pages.get(frameId)
    const leaves = resourceType === 'Document' && page !== undefined && page.address !== request.url
    if (leaves || !request.url.startsWith(`${this.#options.origin}/`)) {
      browser.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      return
    }
    const [response] = await Promise.all([this.#content(page, request.url), page?.prepared])
    browser.tell('Fetch.fulfillRequest', { requestId, ...response })
  }

  #content(page: PageTarget | undefined, url: string): ReturnType<typeof servePage> | ReturnType<typeof serveText> {
    if (page && 'html' in page.content) return serveText(page.content.html)
    return this.#folder === undefined ? { responseCode: 404 } : servePage(this.#folder, url)
  }

  #gone(): void {
    const pages = [...this.#pages.values()]
    this.#pages.clear()
    for (const page of pages) page.onGone('crashed')
    for (const { page } of this.#expected.splice(0)) page.reject(new Error('Chromium has ended'))
  }
}

const placement = ({ width, height, x, y }: PageOptions): string[] =>
  [`--window-size=${width},${height}`, ...(x === undefined || y === undefined ? [] : [`--window-position=${x},${y}`])]
