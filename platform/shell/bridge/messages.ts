import type { WireMessage } from '../ports/wire.ts'

/** What a page's bridge tells its process, as the message of a `WireMessage`. */
export type FromPage =
  | { kind: 'request'; id: number; channel: string; value?: unknown }
  | { kind: 'send'; channel: string; value?: unknown }
  | { kind: 'file'; id: number }
  | { kind: 'link'; url: string }
  | { kind: 'window'; event: WindowEvent }

/** What happens to a window and is only seen in its page. */
export type WindowEvent = 'focus' | 'blur' | 'input' | 'resize' | 'screen' | 'dark' | 'light'

export type ToPage =
  | { kind: 'send'; channel: string; value?: unknown }
  | { kind: 'answer'; id: number; value?: unknown; error?: string }

export type PageWire = WireMessage

/** Longer texts go in pieces of this many characters: Chromium takes a large one several times as long. */
export const PIECE_LENGTH = 65_536
