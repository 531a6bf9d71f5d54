import type { Settings } from '#contract/settings/settings.ts'

import { readAppearance } from '../base/appearance.ts'
import type { BrainPeer } from '../base/rpc.ts'

/** Answers as a brain does that has worked for a while; for tests and the gallery. */
export function answerSettings(brain: BrainPeer): void {
  const folder = '/home/ada/projects/a-shop-with-a-rather-long-name'
  const createdAt = Date.UTC(2026, 2, 4, 8, 15)
  let settings: Settings = {
    ...readAppearance(),
    onboardingCompleted: true,
    openAtLogin: true,
    showTrayIcon: false,
    closeToTrayHintShown: true,
    sandboxOutsideCommands: ['docker compose'],
    sandboxAutoOutsideCommands: [{ pattern: 'gradle build', folder, source: 'user', createdAt }],
    sandboxAutoWritePaths: [{ program: 'gradle', path: '/home/ada/.gradle', folder, createdAt }],
    sandboxAutoLocalServices: [{ program: 'node', target: 'localhost:5432', folder, createdAt }],
  }
  let network = { enabled: true, address: 'http://proxy.example.com:8080/', hasCredentials: true }
  brain.handle('settings.get', () => settings)
  brain.handle('settings.set', ({ initializeMainBot: _initializeMainBot, ...patch }) => (settings = { ...settings, ...patch }))
  brain.handle('network.getConfig', () => network)
  brain.handle('network.setConfig', ({ enabled, address = network.address, clearCredentials = false }) => {
    const url = address === null ? null : new URL(address)
    const hasCredentials = Boolean(url?.username) || (network.hasCredentials && !clearCredentials && url?.href === network.address)
    if (url) url.username = url.password = ''
    network = { enabled, address: url?.href ?? '', hasCredentials }
    const config = { ...network, address: url?.href ?? null }
    brain.emit('network.changed', config)
    return config
  })
  brain.handle('network.test', () => ({ ok: false, reason: 'proxy_auth_failed', address: network.address }))
  brain.handle('app.getInfo', () => ({ version: '1.0.0', platform: 'linux', dataDir: '/home/ada/.config/veskbot', veskVersion: '1.0.0' }))
  const categories = { databaseBytes: 48_300_000, botsAndMediaBytes: 913_000_000, runtimesBytes: 342_000_000, logsAndCacheBytes: 61_000_000, otherBytes: 1_200_000 }
  brain.handle('app.storageInfo', () => ({ totalBytes: 1_365_500_000, categories, truncated: false }))
  brain.handle('runs.cleanupEstimate', ({ olderThanDays }) => (olderThanDays > 365 ? { runs: 0, files: 0, bytes: 0, incomplete: false } : { runs: 218, files: 431, bytes: 88_000_000, incomplete: false }))
  brain.handle('runs.cleanup', () => ({ runs: 218, events: 9_120, executions: 40, sessionFiles: 218, resultFiles: 213, freedBytes: 88_000_000 }))
}
