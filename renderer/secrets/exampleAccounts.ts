/*
 * Registers handlers for listing, saving and deleting accounts that share one array in the
 * closure. A change is put in the array before credentials.changed goes out, so whoever reads
 * again on that event gets the new state.
 */
import type { Credential } from '#contract/credentials/credential.ts'

import type { BrainPeer } from '../base/rpc.ts'

/** Answers as a brain does that keeps one account; for tests and the gallery. */
export function answerAccounts(brain: BrainPeer, botId: string): void {
  const at = '2026-03-04T08:15:00.000Z'
  const account = { site: 'https://orders.example.com', label: 'r•••@example.com', note: '', botIds: [botId], hasPassword: true, hasTotp: true, createdAt: at, updatedAt: at, lastUsedAt: null }
  let accounts: Credential[] = [{ ...account, id: crypto.randomUUID() }]
  brain.handle('credentials.list', ({ botId: user }) => accounts.filter(({ botIds }) => user === undefined || botIds.includes(user)))
  // Without an id a new account is made; with a known one the old entry is replaced and moves to
  // the end.
  brain.handle('credentials.save', ({ id = crypto.randomUUID(), site, label = 'a•••', botIds }) => {
    const saved = { ...account, id, site: site.includes('://') ? site : `https://${site}`, label, botIds, hasTotp: false }
    accounts = [...accounts.filter((other) => other.id !== id), saved]
    brain.emit('credentials.changed', {})
    return saved
  })
  brain.handle('credentials.delete', ({ id }) => {
    accounts = accounts.filter((other) => other.id !== id)
    brain.emit('credentials.changed', {})
    return { ok: true }
  })
}
