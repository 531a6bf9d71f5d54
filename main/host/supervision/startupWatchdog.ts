/** Where a start stood still. */
export interface Standstill {
  afterPhase: string
  idleMs: number
}

export interface CpuProbe {
  /** The child's processor time so far, or undefined while it isn't known. */
  cpuSeconds(): number | undefined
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

/** Reports a start that has made no progress for `timeoutMs`; one that works hard in silence gets a limited number of periods more. */
export function createStartupWatchdog(timeoutMs: number, onTimeout: (standstill: Standstill) => void, cpu?: CpuProbe): StartupWatchdog {
  let timer: NodeJS.Timeout | undefined
  let stopped = false
  let busy = false
  let afterPhase = 'spawn'
  let lastSeen = performance.now()
  let cpuAtArming = 0
  let extensions = 0

  const arm = (): void => {
    clearTimeout(timer)
    if (stopped || busy) return
    cpuAtArming = cpu?.cpuSeconds() ?? 0
    timer = setTimeout(expire, timeoutMs)
  }

  const expire = (): void => {
    const standstill = { afterPhase, idleMs: Math.round(performance.now() - lastSeen) }
    const cpuSeconds = Math.max(0, (cpu?.cpuSeconds() ?? 0) - cpuAtArming)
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
      clearTimeout(timer)
    },
  }
}
