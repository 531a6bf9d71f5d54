/** Where a start stood still. */
export interface Standstill {
  afterPhase: string
  idleMs: number
}

export interface CpuProbe {
  /** The child's processor time so far, or undefined while it isn't known. Some systems take long to tell. */
  cpuSeconds(): Promise<number | undefined>
  /** Less than this in a period counts as doing nothing. */
  readonly minCpuSeconds: number
  readonly maxExtensions: number
  extended(extension: Standstill & { cpuSeconds: number; extension: number }): void
}

export interface StartupWatchdog {
  /** While busy, the start waits for somebody else and can't be late. */
  setBusy(busy: boolean): void
  progress(phase: string): void
  stop(): void
}

/** A start that moves on is left alone with questions for its processor time. */
const SETTLE_MS = 1_000

/** Reports a start that has made no progress for `timeoutMs`; one that works hard in silence gets a limited number of periods more. */
export function createStartupWatchdog(timeoutMs: number, onTimeout: (standstill: Standstill) => void, cpu?: CpuProbe): StartupWatchdog {
  let timer: NodeJS.Timeout | undefined
  let stopped = false
  let busy = false
  let afterPhase = 'spawn'
  let lastSeen = performance.now()
  let extensions = 0

  const arm = (): void => {
    clearTimeout(timer)
    timer = undefined
    if (stopped || busy) return
    timer = setTimeout(() => {
      const before = cpu?.cpuSeconds()
      timer = setTimeout(() => void expire(before), timeoutMs - SETTLE_MS)
    }, SETTLE_MS)
  }

  const expire = async (before: Promise<number | undefined> | undefined): Promise<void> => {
    const period = timer
    const standstill = { afterPhase, idleMs: Math.round(performance.now() - lastSeen) }
    const cpuSeconds = Math.max(0, (await cpu?.cpuSeconds() ?? 0) - (await before ?? 0))
    // Something was heard while the system looked.
    if (timer !== period) return
    if (cpu && cpuSeconds >= cpu.minCpuSeconds && extensions < cpu.maxExtensions) {
      cpu.extended({ ...standstill, cpuSeconds, extension: ++extensions })
      arm()
      return
    }
    stopped = true
    onTimeout(standstill)
  }

  const seen = (): void => {
    lastSeen = performance.now()
    arm()
  }

  arm()
  return {
    setBusy(value) {
      busy = value
      seen()
    },
    progress(phase) {
      if (stopped) return
      afterPhase = phase
      seen()
    },
    stop() {
      stopped = true
      arm()
    },
  }
}
