import { pickStartupLabels } from '#contract/desktop/startupLabels.ts'
import { tables } from '#contract/text/dictionary.ts'

import type { Logger } from '../log/logger.ts'
import type { StartupSnapshotStore } from './startupSnapshotStore.ts'

export interface StartupDisplayOptions {
  store: StartupSnapshotStore
  systemLocale: () => string | Promise<string>
  /** Resolves when the interface client has taken the window over. */
  adopted: Promise<void>
  /** Called when one of the three answers that the first frame needs has been given. */
  served: () => void
  logger: Logger
}

const MAX_REQUESTS = 3
const FIRST_FRAME: readonly unknown[] = ['read', 'locale', 'labels']

/** Answers what the page asks before its application has loaded, from this process alone. */
export function createStartupDisplay({ store, systemLocale, adopted, served, logger }: StartupDisplayOptions) {
  let requests = 0

  async function run(action: unknown, snapshot: unknown): Promise<unknown> {
    switch (action) {
      case 'locale': return await systemLocale()
      case 'labels': return { zh: pickStartupLabels(tables.zh), en: pickStartupLabels(tables.en) }
      case 'read': return await store.read()
      case 'save': return await store.save(snapshot).then(() => null)
      case 'clear': return await store.clear().then(() => ({ ok: true }))
      default: return null
    }
  }

  return async (request: unknown): Promise<unknown> => {
    const { action, snapshot }: { action?: unknown; snapshot?: unknown } = typeof request === 'object' && request ? request : {}
    if (action === 'ready') {
      await adopted
      return true
    }
    if (requests >= MAX_REQUESTS) return null
    requests += 1
    try {
      return await run(action, snapshot)
    } catch {
      logger.warn('Startup display cache operation failed')
      return { ok: false }
    } finally {
      requests -= 1
      if (FIRST_FRAME.includes(action)) served()
    }
  }
}
