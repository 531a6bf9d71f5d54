/**
 * What the privileged half of a page's bridge finds as the global `shellBridge`. It exists in the main frame only,
 * before the page's first script and anew at every load:
 *
 *     declare const shellBridge: ShellBridge
 */
export interface ShellBridge {
  /** As given with the window's bridge scripts. */
  readonly argv: readonly string[]
  readonly platform: 'darwin' | 'win32' | 'linux'
  /** The display variables of the process (`DISPLAY`, `WAYLAND_DISPLAY`, `XDG_SESSION_TYPE`), those that are set. */
  readonly env: Readonly<Record<string, string | undefined>>
  /** Asks the process; fails when nobody there handles the channel or the handler fails. There is no time limit. */
  request(channel: string, value?: unknown): Promise<unknown>
  /** Tells the process something without an answer. */
  send(channel: string, value?: unknown): void
  /**
   * Hears what the process sends on a channel. A port that comes along is a real `MessagePort`; post it to the page with
   * `window.postMessage(message, '*', [port])` and the page's half receives a port of its own world.
   */
  on(channel: string, listener: (value: unknown, port?: PagePort) => void): () => void
  /**
   * Defines a frozen global of the page that it can neither replace nor delete. Functions of `api`, functions given to
   * them and functions and promises that they return work across the border; other values are cloned.
   */
  expose(name: string, api: unknown): void
  /** The local path of a file that the person dropped or chose, or null when it has none. */
  filePath(file: File): Promise<string | null>
}

/** The page's own `MessagePort`. */
export type PagePort = InstanceType<typeof MessagePort>
