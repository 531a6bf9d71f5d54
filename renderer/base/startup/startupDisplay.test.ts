/*
 * Checks what `readStartupDisplay` returns when the bridge answers fully, partly, too late or not
 * at all. Each row replaces single answers of a complete bridge and names the display expected
 * from it.
 */
import { expect, test } from 'vitest'

import type { StartupBridge } from '#contract/desktop/bridge.ts'
import { STARTUP_LABEL_KEYS, type StartupLabels } from '#contract/desktop/startupLabels.ts'
import { StartupSnapshotSchema } from '#contract/desktop/startupSnapshot.ts'

import { readStartupDisplay } from './startupDisplay.ts'

const table = Object.fromEntries(STARTUP_LABEL_KEYS.map((key) => [key, key])) as StartupLabels['en']
const labels: StartupLabels = { zh: table, en: table }
const snapshot = StartupSnapshotSchema.parse({ version: 1, language: 'system', theme: 'system', entries: [], inboxCount: 0 })

const answers: Pick<StartupBridge, 'read' | 'locale' | 'labels'> = {
  read: async () => snapshot,
  locale: async () => 'zh-CN',
  labels: async () => labels,
}
/**
 * Stands for a bridge call that is never answered, so only the deadline can end the wait.
 */
const never = (): Promise<never> => new Promise(() => {})
const fails = (): Promise<never> => Promise.reject(new Error('gone'))

test.each([
  ['everything in time', answers, { snapshot, labels, systemLocale: 'zh-CN' }],
  ['no bridge', undefined, { systemLocale: 'en-GB' }],
  ['a snapshot without labels', { ...answers, labels: async () => null }, { systemLocale: 'zh-CN' }],
  ['a failed and an empty answer', { ...answers, read: fails, locale: async () => '' }, { labels, systemLocale: 'en-GB' }],
  ['a late snapshot', { ...answers, read: never }, { systemLocale: 'zh-CN' }],
])('%s', async (_name, source, display) => {
  // The deadline is 20 ms. In the late row the labels are lost along with the snapshot, as both
  // are awaited together, while the locale was noted as soon as it came.
  expect(await readStartupDisplay(source, 'en-GB', 20)).toEqual(display)
})
