import type { GuiHostMethods } from '#contract/host/gui.ts'
import type { ParamsInput } from '#contract/rpc/tables.ts'

import type { Host } from '../host.ts'

/** Longer than the interface keeps its dialog open, and shorter than the brain waits. */
const PICK_TIMEOUT_MS = 620_000

/** Lets the person pick in a dialog of the interface. */
export async function pick({ gui, closing }: Host, params: ParamsInput<typeof GuiHostMethods, 'gui.pick'>): Promise<string | null> {
  closing.throwIfAborted()
  return gui('gui.pick', params, { timeoutMs: PICK_TIMEOUT_MS, signal: closing })
}
