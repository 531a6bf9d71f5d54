import { randomUUID } from 'node:crypto'

import type { RpcMessage } from '#contract/rpc/frames.ts'
import type { RpcPort } from '#contract/rpc/port.ts'
import { SettingsSchema, type Settings } from '#contract/settings/settings.ts'

export interface SettingsObserver {
  /** The router's port, with the observer in between. */
  readonly port: RpcPort
  /** Asks for the settings once; like every change they reach the observer. */
  read(): void
  markCloseHint(): void
  syncLoginItem(openAtLogin: boolean): void
}

/** Sees the settings go by on their way to the pages, and asks the runtime for some itself as one more caller. */
export function desktopSettingsPort(router: RpcPort, onSettings: (settings: Settings) => void): SettingsObserver {
  const asked = new Set<string>()
  const listeners = new Set<(message: unknown) => void>()

  const request = (method: string, params?: object): void => {
    const id = randomUUID()
    asked.add(id)
    for (const listener of listeners) listener({ jsonrpc: '2.0', id, method, ...(params && { params }) })
  }

  return {
    port: {
      post(message) {
        const own = typeof message.id === 'string' && asked.delete(message.id)
        // Most messages carry none, and a schema takes its time to refuse.
        const value = own ? resultOf(message) : changedSettings(message)
        const settings = value === undefined ? undefined : SettingsSchema.safeParse(value)
        if (settings?.success) onSettings(settings.data)
        if (!own) router.post(message)
      },
      onMessage(listener) {
        listeners.add(listener)
        const unsubscribe = router.onMessage(listener)
        return () => {
          listeners.delete(listener)
          unsubscribe()
        }
      },
    },
    read: () => request('settings.get'),
    markCloseHint: () => request('settings.set', { closeToTrayHintShown: true }),
    syncLoginItem: (openAtLogin) => request('settings.set', { openAtLogin }),
  }
}

const resultOf = (message: RpcMessage): unknown => 'result' in message ? message.result : undefined

function changedSettings(message: RpcMessage): unknown {
  if (!('method' in message) || message.method !== 'settings.changed') return undefined
  const { params } = message
  return typeof params === 'object' && params && 'payload' in params ? params.payload : undefined
}
