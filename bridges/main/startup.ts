/*
 * Makes the bridge that the page uses while it starts: language, labels, a stored snapshot, timing
 * and progress. Most calls go over one channel and differ by their `action`. Replies are checked
 * before they are passed on, and an unfit one becomes a fallback: `en` for the language, null for
 * labels and snapshots.
 */
import type { StartupBridge } from '#contract/desktop/bridge.ts'
import {
  STARTUP_PROGRESS_CHANNEL,
  STARTUP_SNAPSHOT_CHANNEL,
  STARTUP_TIMING_CHANNEL,
  TITLE_OVERLAY_ARG,
} from '#contract/desktop/channels.ts'
import type { ShellBridge } from '#platform/shell/bridge/types.ts'

const MAX_LOCALE_LENGTH = 100

export function createStartupBridge(shell: ShellBridge, records: () => Promise<typeof import('./records.ts')>): StartupBridge {
  const ask = (action: string, snapshot?: unknown): Promise<unknown> =>
    shell.request(STARTUP_SNAPSHOT_CHANNEL, { action, ...(snapshot !== undefined && { snapshot }) })
  return {
    titleOverlay: shell.argv.includes(TITLE_OVERLAY_ARG),
    async locale() {
      const locale = await ask('locale')
      return typeof locale === 'string' && locale.length < MAX_LOCALE_LENGTH ? locale : 'en'
    },
    async labels() {
      const labels = await ask('labels')
      return (await records()).StartupLabelsSchema.safeParse(labels).data ?? null
    },
    async ready() {
      await ask('ready')
    },
    async read() {
      const snapshot = await ask('read')
      return (await records()).StartupSnapshotSchema.safeParse(snapshot).data ?? null
    },
    async save(snapshot) {
      const { StartupSnapshotSchema } = await records()
      // Unlike `read`, this throws on a snapshot that does not fit, before anything is sent to be
      // saved.
      await ask('save', StartupSnapshotSchema.parse(snapshot))
    },
    async clear() {
      const answer = await ask('clear')
      const cleared = typeof answer === 'object' && answer !== null && 'ok' in answer && answer.ok === true
      // Anything but a clear `ok: true` counts as failure, so the caller never takes a cache for
      // cleared without confirmation.
      if (!cleared) throw new Error('startup_cache_clear_failed')
    },
    timing: (record) => shell.send(STARTUP_TIMING_CHANNEL, record),
    onProgress: (listener) =>
      shell.on(STARTUP_PROGRESS_CHANNEL, async (value) => {
        // Progress that does not fit the schema is dropped silently.
        const event = (await records()).StartupProgressEventSchema.safeParse(value).data
        if (event) listener(event)
      }),
  }
}
