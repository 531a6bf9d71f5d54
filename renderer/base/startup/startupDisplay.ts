import type { StartupBridge } from '#contract/desktop/bridge.ts'
import type { StartupLabels } from '#contract/desktop/startupLabels.ts'
import type { StartupSnapshot } from '#contract/desktop/startupSnapshot.ts'

export interface StartupDisplay {
  snapshot?: StartupSnapshot
  systemLocale: string
  labels?: StartupLabels
}

/** Asks the process for all that the first screen can show, and makes do with less when it takes too long. */
export async function readStartupDisplay(
  source: Pick<StartupBridge, 'read' | 'locale' | 'labels'> | undefined,
  fallbackLocale: string,
  deadlineMs = 300,
): Promise<StartupDisplay> {
  let systemLocale = fallbackLocale
  const reads = Promise.allSettled([
    source?.read(),
    source?.labels(),
    source?.locale().then((locale) => {
      if (locale) systemLocale = locale
    }),
  ])
  const { promise: late, resolve } = Promise.withResolvers<undefined>()
  const timer = setTimeout(resolve, deadlineMs)
  const answers = await Promise.race([reads, late])
  clearTimeout(timer)
  const [read, labelled] = answers ?? []
  const snapshot = read?.status === 'fulfilled' ? read.value : undefined
  const labels = labelled?.status === 'fulfilled' ? labelled.value : undefined
  // Without labels a snapshot can't be shown.
  return { systemLocale, ...(labels && { labels, ...(snapshot && { snapshot }) }) }
}
