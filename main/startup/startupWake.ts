import { watch } from 'node:fs'

/** Lets one waiting caller go on before its time is up. A notice that comes while nobody waits ends the next wait. */
export interface StartupWake {
  notify: () => void
  /** Fails with "background_wait_cancelled" when the signal aborts meanwhile. */
  wait: (milliseconds: number, signal?: AbortSignal) => Promise<void>
}

export function createStartupWake(): StartupWake {
  let notified = false
  let end: (() => void) | undefined
  return {
    notify() {
      notified = true
      end?.()
    },
    async wait(milliseconds, signal) {
      signal?.throwIfAborted()
      const { promise, resolve, reject } = Promise.withResolvers<void>()
      const cancel = (): void => reject(new Error('background_wait_cancelled'))
      const timer = setTimeout(resolve, milliseconds)
      signal?.addEventListener('abort', cancel, { once: true })
      end = resolve
      try {
        if (!notified) await promise
      } finally {
        notified = false
        end = undefined
        clearTimeout(timer)
        signal?.removeEventListener('abort', cancel)
      }
    },
  }
}

/** Notifies of every change in the folder; gives how to stop, or nothing where the folder can't be watched. */
export function watchFolder(folder: string, notify: () => void): (() => void) | undefined {
  try {
    const watcher = watch(folder, { persistent: false }, notify)
    watcher.on('error', () => {
      watcher.close()
      notify()
    })
    return () => watcher.close()
  } catch {
    return undefined
  }
}
