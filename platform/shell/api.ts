import type { Event } from '../base/event.ts'

/**
 * The desktop shell as the product sees it. One object for a process, made by `createShell`; tests give their own.
 * Whatever this desktop can't do answers as its comment says, so that callers need no test for the platform.
 */
export interface Shell {
  readonly app: ShellApp
  readonly theme: ShellTheme
  readonly power: ShellPower
  readonly screen: ShellScreen
  readonly dialogs: ShellDialogs
  readonly opener: ShellOpener
  readonly secrets: ShellSecrets
  readonly notifications: ShellNotifications
  createWindow(options: WindowOptions): ShellWindow
  /** For work that needs a page and nobody to see it. */
  createHiddenWindow(options: WindowOptions): ShellWindow
  /** Fails where the desktop has no such windows. */
  createOverlay(options: OverlayOptions): Promise<ShellOverlay>
  createTray(): ShellTray
  setMenu(menu: readonly MenuItem[]): void
  /** A connected pair of ports. Messages wait until `start`. */
  createChannel(): [ShellPort, ShellPort]
  fork(options: ForkOptions): ShellChild
}

export interface ShellApp {
  readonly name: string
  readonly version: string
  readonly packaged: boolean
  /** The launcher, as login items and relaunches start it. */
  readonly executable: string
  readonly argv: readonly string[]
  readonly locale: string
  readonly preferredLanguages: readonly string[]
  readonly ready: Promise<void>
  /** Role folder: the shell's own data and the single-instance lock lie in it. Set before `lock`. */
  setDataFolder(folder: string): void
  /** True when this process holds its role folder until it dies; else the holder gets this process's `argv`. */
  lock(): boolean
  readonly hasLock: boolean
  readonly onSecondLaunch: Event<readonly string[]>
  /** macOS only. */
  readonly onActivate: Event<void>
  /** macOS only. */
  readonly onOpenUrl: Event<string>
  /** Fires at every request to quit; a cancelled one changes nothing. */
  readonly onQuitRequest: Event<Cancellable>
  /** Fires once; listeners clean up synchronously. */
  readonly onAboutToQuit: Event<void>
  /** Without a listener the application quits with its last window. */
  readonly onAllWindowsClosed: Event<void>
  quit(): void
  /** Ends at once, without events. */
  exit(code: number): void
  /** Starts a successor when this process has ended. */
  relaunch(argv?: readonly string[]): void
  /** Cumulative processor time of a process of ours, or undefined when it is gone. */
  cpuSeconds(pid: number): Promise<number | undefined>
}

export interface Cancellable {
  cancel(): void
}

export interface ShellTheme {
  readonly dark: boolean
  source: 'system' | 'light' | 'dark'
  readonly onChange: Event<void>
}

export interface Bounds {
  x: number
  y: number
  width: number
  height: number
}

export interface WindowOptions {
  title: string
  width: number
  height: number
  x?: number
  y?: number
  minWidth?: number
  minHeight?: number
  backgroundColor: string
  /** The system draws the window's controls over the page. Throws where it can't. */
  titleOverlay?: { color: string; symbolColor: string; height: number }
  /** Scripts put into each document before its own, at every load. */
  bridge: BridgeScripts
  /** The folder that the window's address serves. */
  pages: string
}

export interface OverlayOptions extends Omit<WindowOptions, 'x' | 'y' | 'minWidth' | 'minHeight' | 'titleOverlay'> {
  /** Between it and the upper edge of the screen. */
  gap: number
  /** Of its corners. */
  radius: number
}

/** A window at the top of the screen, above all others. It never takes the keyboard, and is hidden at first. */
export interface ShellOverlay {
  readonly window: Pick<ShellWindow, 'load' | 'on' | 'send' | 'destroy' | 'destroyed' | 'onClosed' | 'onPageGone'>
  /** Shows so much of the page, from the middle of its upper edge. */
  show(size: { width: number; height: number }): void
  hide(): void
}

export interface BridgeScripts {
  /** Runs in the page's own world, without privilege. */
  page: string
  /** Runs in an isolated world, which alone reaches the process, as `globalThis.shellBridge` (see `bridge/types.ts`). */
  privileged: string
  /** Handed to the privileged script. */
  argv: readonly string[]
}

/** Created hidden and synchronously; what is asked before Chromium is up happens when it is. */
export interface ShellWindow {
  readonly id: number
  readonly destroyed: boolean
  readonly visible: boolean
  readonly focused: boolean
  readonly minimized: boolean
  /** Bounds when neither maximised, minimised nor full screen. */
  readonly normalBounds: Bounds
  readonly onReadyToShow: Event<void>
  readonly onMove: Event<void>
  readonly onResize: Event<void>
  readonly onShow: Event<void>
  readonly onHide: Event<void>
  readonly onMinimize: Event<void>
  readonly onRestore: Event<void>
  readonly onFocus: Event<void>
  readonly onBlur: Event<void>
  readonly onInput: Event<void>
  readonly onClose: Event<Cancellable>
  readonly onClosed: Event<void>
  /** A new document has replaced the last one. */
  readonly onNavigated: Event<void>
  /** The page wants a new window for this address, which is refused. Leaving the document is prevented without a word. */
  readonly onLink: Event<string>
  /** The page's process ended, for example "crashed" or "clean-exit". */
  readonly onPageGone: Event<string>
  /** Loads a page of the served folder; fails when the load fails. */
  load(page: string, fragment?: string): Promise<void>
  reload(): void
  show(): void
  hide(): void
  focus(): void
  restore(): void
  setBackgroundColor(color: string): void
  setTitleOverlay(colors: { color: string; symbolColor: string }): void
  /** Asks through `onClose`, then closes. */
  close(): void
  destroy(): void
  /** One handler for a channel; returns how to remove it. An unhandled or failed request fails in the page. */
  handle(channel: string, handler: (value: unknown, sender: Sender) => unknown): () => void
  /** One-way messages from the page. */
  on(channel: string, listener: (value: unknown, sender: Sender) => void): () => void
  send(channel: string, value: unknown, port?: ShellPort): void
  /** The proxy rules that the page's network stack applies to an address, as "DIRECT" or "PROXY host:port". */
  resolveProxy(url: string): Promise<string>
}

export interface Sender {
  readonly mainFrame: boolean
  readonly url: string
}

/** One end of a channel. Structured values and byte arrays pass, in order; to and from a page, JSON values and byte arrays. */
export interface ShellPort {
  /** Throws when the message can't be copied; does nothing once closed. */
  post(message: unknown): void
  readonly onMessage: Event<unknown>
  /** The other end closed, or its page or process is gone. */
  readonly onClose: Event<void>
  start(): void
  close(): void
}

export interface ForkOptions {
  entry: string
  /** Exactly this environment, plus what the channel itself needs. */
  env: NodeJS.ProcessEnv
  name: string
}

/** A Node.js child of ours, with its standard streams ignored. It talks by `child/parentPort.ts` and ends when we do. */
export interface ShellChild {
  readonly pid: number | undefined
  readonly onSpawn: Event<void>
  readonly onMessage: Event<unknown>
  readonly onError: Event<Error>
  /** After the last message. A failed spawn gives an error and then an exit. */
  readonly onExit: Event<number>
  post(message: unknown, ports?: readonly ShellPort[]): void
  /** Ends it at once, whatever it does. */
  kill(): boolean
}

export interface ShellPower {
  readonly onSuspend: Event<void>
  readonly onResume: Event<void>
  readonly onLock: Event<void>
  readonly onUnlock: Event<void>
  readonly onAc: Event<void>
  readonly onBattery: Event<void>
  /** Throws where it isn't known. */
  isOnBattery(): boolean
  idleState(thresholdSeconds: number): 'active' | 'idle' | 'locked' | 'unknown'
  /** Nothing where the desktop doesn't tell. */
  idleSeconds(): Promise<number | undefined>
  /** Gives the blocker's id at once, or throws "unsupported". */
  startBlocker(kind: 'suspend' | 'display'): number
  stopBlocker(id: number): void
}

export interface ShellScreen {
  /** The work areas of all displays, the primary one first. */
  workAreas(): readonly Bounds[]
}

export interface ShellDialogs {
  /** The index of the chosen button; `cancelId` when the signal aborts or there is no display. */
  message(options: MessageBox): Promise<number>
  /** The chosen paths, or undefined when cancelled. */
  open(options: OpenDialog): Promise<string[] | undefined>
  save(options: SaveDialog): Promise<string | undefined>
}

export interface MessageBox {
  title: string
  message: string
  detail?: string
  kind?: 'info' | 'warning' | 'error' | 'question'
  buttons: readonly string[]
  defaultId?: number
  cancelId: number
  signal?: AbortSignal
}

export interface FileFilter {
  name: string
  extensions: readonly string[]
}

export interface OpenDialog {
  title?: string
  kind: 'file' | 'folder'
  multiple?: boolean
  defaultPath?: string
  createFolder?: boolean
  filters?: readonly FileFilter[]
}

export interface SaveDialog {
  title?: string
  defaultPath?: string
  filters?: readonly FileFilter[]
}

export interface ShellOpener {
  openUrl(url: string): Promise<void>
  /** Gives the reason when it failed, else an empty text. */
  openPath(path: string): Promise<string>
  /** Shows a file among its neighbours, and a folder from within; answers as `openPath` does. */
  revealPath(path: string): Promise<string>
  trash(path: string): Promise<void>
  /** The application that is registered for the scheme; fails where the system can't be asked. */
  applicationFor(scheme: string): Promise<string | undefined>
}

export interface ShellSecrets {
  isAvailable(): Promise<boolean>
  encrypt(plain: string): Promise<Uint8Array>
  decrypt(cipher: Uint8Array): Promise<{ result: string }>
  /** Linux only. */
  readonly backend?: string
}

export interface ShellNotifications {
  readonly supported: boolean
  show(options: { title: string; body: string }): ShellNotification
}

export interface ShellNotification {
  readonly onClick: Event<void>
  readonly onClose: Event<void>
  readonly onFailed: Event<string>
  close(): void
}

export interface MenuItem {
  label?: string
  role?: string
  accelerator?: string
  enabled?: boolean
  separator?: boolean
  submenu?: readonly MenuItem[]
  click?: () => void
}

export interface ShellTray {
  readonly onAboutToShow: Event<void>
  readonly onClick: Event<void>
  setImage(path: string): void
  setToolTip(text: string): void
  setMenu(menu: readonly MenuItem[]): void
  destroy(): void
}
