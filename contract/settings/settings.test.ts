import { describe, expect, it } from 'vitest'

import { SettingsPatchSchema, SettingsSchema } from './settings.ts'

const required = {
  language: 'system',
  theme: 'dark',
  onboardingCompleted: false,
  openAtLogin: true,
  showTrayIcon: true,
  closeToTrayHintShown: false,
}
const model = { provider: 'openai', id: 'm', thinkingLevel: 'medium' }
const service = (target: string) => ({ sandboxAutoLocalServices: [{ folder: '/a', program: 'curl', target, createdAt: 1 }] })

describe('settings', () => {
  it('asks for six keys and takes no unknown one', () => {
    expect(SettingsSchema.safeParse(required).success).toBe(true)
    expect(SettingsSchema.safeParse({ ...required, theme: undefined }).success).toBe(false)
    expect(SettingsSchema.safeParse({ ...required, colour: 'red' }).success).toBe(false)
  })

  it.each([
    {},
    { initializeMainBot: true, defaultModel: model },
    { defaultModel: null, userAvatar: null },
    { personalTodoStatuses: ['done'] },
    { liveIslandKinds: [] },
    { memoryDreamCostUsd: 0.005 },
    { commandLogRetention: { 'a2f0cf6e-5f8c-4c8f-9d2c-3f1f0c9b1a11': { days: 30, megabytes: 200 } } },
    { sandboxOutsideCommands: ['git push'] },
    service('127.0.0.1:3000'),
    service('localhost:65535'),
    service('::1:80'),
    service('/var/run/docker.sock'),
  ])('accepts the patch %j', (patch) => {
    expect(SettingsPatchSchema.parse(patch)).toEqual(patch)
  })

  it.each([
    { initializeMainBot: true },
    { initializeMainBot: true, defaultModel: null },
    { initializeMainBot: false, defaultModel: model },
    { personalTodoStatuses: [] },
    { liveIslandKinds: ['chat', 'chat'] },
    { backgroundCommandLimitMinutes: 60.5 },
    { memoryDreamCostUsd: 100.01 },
    { commandLogRetention: { mine: { days: 30, megabytes: 200 } } },
    { sandboxOutsideCommands: ['git  push'] },
    { sandboxOutsideCommands: ['git\npush'] },
    service('127.0.0.1:0'),
    service('localhost:080'),
    service('localhost:65536'),
    service('[::1]:80'),
    service('run/docker.sock'),
    service('/var/run/\tdocker.sock'),
  ])('refuses the patch %j', (patch) => {
    expect(SettingsPatchSchema.safeParse(patch).success).toBe(false)
  })
})
