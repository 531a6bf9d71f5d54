/*
 * Registers handlers for listing, setting and deleting secrets over one array in the closure.
 * Changes replace the array and are then told through secrets.changed, so a list read after the
 * event is up to date.
 */
import type { UserSecretMeta } from '#contract/secrets/secret.ts'

import type { BrainPeer } from '../base/rpc.ts'

/** Answers as a brain does that keeps a few secrets; for tests and the gallery. */
export function answerSecrets(brain: BrainPeer, botId: string): void {
  const at = '2026-03-04T08:15:00.000Z'
  const secret = { description: '', assignment: { kind: 'all' }, hasValue: true, revision: 1, createdAt: at, updatedAt: at, lastUsedAt: null } as const
  // The first secret belongs to a random Bot id, so it shows how an unknown Bot and a missing
  // value look.
  let secrets: UserSecretMeta[] = [
    { ...secret, name: 'DATABASE_URL_OF_THE_WAREHOUSE_IN_THE_NORTH', assignment: { kind: 'bots', bots: [crypto.randomUUID()] }, hasValue: false },
    { ...secret, name: 'SHOP_TOKEN', description: 'Reads orders of the shop, and changes nothing there', assignment: { kind: 'bots', bots: [botId] }, lastUsedAt: at },
  ]
  // A removal carries null in place of the metadata.
  const tell = (action: 'set' | 'removed', meta: UserSecretMeta): void => brain.emit('secrets.changed', { action, name: meta.name, revision: meta.revision, meta: action === 'set' ? meta : null })
  brain.handle('secrets.list', () => ({ items: secrets }))
  brain.handle('secrets.set', ({ name, value, description = '', assignment = secret.assignment, expectedRevision = 0 }) => {
    const known = secrets.find((other) => other.name === name)
    // What is known goes over the defaults, so createdAt and lastUsedAt survive a change. An empty
    // value keeps hasValue as it was. A new secret gets revision 0 + 1 = 1.
    const changed: UserSecretMeta = { ...secret, ...known, name, description, assignment, hasValue: !!value || !!known?.hasValue, revision: expectedRevision + 1 }
    secrets = [...secrets.filter((other) => other !== known), changed].sort((a, b) => (a.name < b.name ? -1 : 1))
    tell('set', changed)
    return { secret: changed }
  })
  brain.handle('secrets.delete', ({ name }) => {
    const removed = secrets.find((other) => other.name === name)
    secrets = secrets.filter((other) => other !== removed)
    // Deleting an unknown name still answers ok but tells nobody.
    if (removed) tell('removed', removed)
    return { ok: true }
  })
}
