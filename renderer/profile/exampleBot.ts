/*
 * Registers handlers on a given peer that behave like a small backend for one Bot. Values that are
 * set stay in local variables of the call to `answerBot`, so later reads see them and each call
 * starts anew.
 */
import type { BotHooksConfig } from '#contract/bots/hooks.ts'
import { DEFAULT_EXECUTION_LIMITS, type ExecutionSettings } from '#contract/execution/limits.ts'

import type { BrainPeer } from '../base/rpc.ts'

/** Answers what the panel asks about how a Bot works; for tests and the gallery. */
export function answerBot(brain: BrainPeer, botId: string): void {
  let config: BotHooksConfig = { formatOnWrite: false, formatCommand: '', notifyOnCompletion: true }
  let enabled = true
  // Shared by all conversations: limits set in one are also returned for another, under the id
  // that was asked for.
  let limits = DEFAULT_EXECUTION_LIMITS
  let version = 0
  const execution = (conversationId: string): ExecutionSettings => ({ botId, conversationId, mode: 'execute', limits, version, updatedAt: null })
  // A function, so that each answer reads `enabled` as it is at that moment.
  const checks = () => ({ botId, enabled, rounds: 2, stored: true })
  brain.handle('botHooks.get', () => ({ botId, config }))
  // The assignment is also the value returned, so the answer already holds the new config.
  brain.handle('botHooks.set', (next) => ({ botId, config: (config = next.config) }))
  brain.handle('autoCheck.get', checks)
  brain.handle('autoCheck.set', (change) => {
    enabled = change.enabled ?? enabled
    return checks()
  })
  brain.handle('execution.get', ({ conversationId }) => execution(conversationId))
  // Without limits in the request the current ones stay, yet the version still rises, from 0 to 1
  // on the first call.
  brain.handle('execution.set', ({ conversationId, limits: next = limits }) => {
    limits = next
    version += 1
    return execution(conversationId)
  })
  const folder = { association: 'user', lastUsedAt: null, routineCount: 0 } as const
  let folders = [
    { ...folder, id: crypto.randomUUID(), name: 'rose-garden', path: '/home/ada/rose-garden', topics: [{ id: crypto.randomUUID(), title: 'Black spot on the climbers' }], topicCount: 1 },
  ]
  brain.handle('workplaces.list', () => ({ home: '/home/ada/.config/veskbot/bots/rosalind', folders: [], currentId: 'home' }))
  brain.handle('workplaces.used', () => ({ folders }))
  brain.handle('workplaces.forget', ({ folderId }) => {
    folders = folders.filter(({ id }) => id !== folderId)
    // The count is fixed at 1, whichever folder was named, so the text for a folder still in use
    // is what appears.
    return { ok: true, inUse: 1 }
  })
}
