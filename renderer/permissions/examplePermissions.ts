/*
 * Plays the other side of the connection for permissions, grants, SSH hosts and program folders,
 * with state kept in memory. Setting a permission changes that state and returns the new view, so
 * a screen sees its own changes as it would with real storage. The values in it are chosen to
 * reach long names, refused hosts and folders that are filtered out. Each call of
 * answerPermissions starts with fresh state.
 */
import type { GrantListItem } from '#contract/approvals/methods.ts'
import { CategorySchema } from '#contract/permissions/category.ts'
import { type BotPermissionOverrides, type Permissions, PermissionLevelsSchema, type PermissionsSettings } from '#contract/permissions/settings.ts'

import type { BrainPeer } from '../base/rpc.ts'
import { answerAccounts } from '../secrets/exampleAccounts.ts'
import { answerSecrets } from '../secrets/exampleSecrets.ts'

/** Answers as a brain does in which a few things were allowed; for tests and the gallery. */
export function answerPermissions(brain: BrainPeer, botId: string): { changes: unknown[] } {
  const changes: unknown[] = []
  let global: PermissionsSettings = {
    levels: PermissionLevelsSchema.parse(Object.fromEntries(CategorySchema.options.map((category) => [category, 'ask']))),
    network: { allowAll: false, domains: ['packages.example.com', `${'a-very-long-name-of-a-site.'.repeat(4)}example.com`] },
  }
  let own: BotPermissionOverrides = { run_command: 'never' }
  let grants = exampleGrants(botId)
  // Without a scope the global values are returned alone. With one, effective lays the Bot's
  // overrides on top: global 'ask' and its own 'never' for run_command give 'never', while the
  // other levels stay at 'ask'.
  const answer = (scope: string | undefined): Permissions => {
    const all = { ...global, isolation: { available: true } }
    if (!scope) return all
    // Network and confirmEverySend are taken out so that the rest holds nothing but levels by
    // category.
    const { network = global.network, confirmEverySend: _, ...levels } = own
    return { ...all, botId: scope, overrides: own, effective: { ...global, levels: { ...global.levels, ...levels }, network } }
  }
  brain.handle('permissions.get', (scope) => answer(scope?.botId))
  brain.handle('permissions.set', (change) => {
    // Recorded before it is applied, in the same array that the caller receives, so a test sees
    // later changes too.
    changes.push(change)
    const { botId: scope, levels, network, pathEntries, sshHosts } = change
    if (scope) {
      const merged = { ...own, ...levels, ...(network !== undefined && { network }) }
      // Null means going back to the global value, so the override is removed and not stored as
      // null.
      own = Object.fromEntries(Object.entries(merged).filter(([, value]) => value !== null))
    } else {
      // Levels, network and hosts are merged key by key, but pathEntries replaces the earlier list
      // as a whole. An empty array counts as given, so the list can be cleared.
      global = { levels: PermissionLevelsSchema.parse({ ...global.levels, ...levels }), network: { ...global.network, ...network }, ...(pathEntries ?? global.pathEntries ? { pathEntries: pathEntries ?? global.pathEntries } : {}), sshHosts: { ...global.sshHosts, ...sshHosts } }
    }
    return answer(scope)
  })
  brain.handle('grants.list', () => grants)
  brain.handle('grants.revoke', ({ id }) => {
    grants = grants.filter((grant) => grant.id !== id)
    return { ok: true }
  })
  // One host for each status. The keys are listed with id_rsa first, so that a suggestion of
  // id_ecdsa shows that the order of preference was followed.
  brain.handle('permissions.sshHosts.list', () => ({
    hosts: [
      { alias: 'build', status: 'ready', enabled: false, hasKey: true },
      { alias: 'shop-server-in-the-north', status: 'needs_key', enabled: false, hasKey: false },
      { alias: 'old', status: 'unsupported', reason: 'option', option: 'ProxyCommand', enabled: false, hasKey: true },
    ],
    identities: ['id_rsa', 'id_ecdsa'],
  }))
  // The middle path is relative, so the import has something to leave out.
  brain.handle('permissions.paths.discover', ({ source }) => ({ source, paths: ['/opt/tools/bin', 'node_modules/.bin', '/home/ada/.local/bin'] }))
  answerSecrets(brain, botId)
  answerAccounts(brain, botId)
  return { changes }
}

function exampleGrants(botId: string): GrantListItem[] {
  const grant = { botId, createdAt: '2026-03-04T08:15:00.000Z', revokedAt: null }
  const root = '/home/ada/projects/a-shop-with-a-rather-long-name/packages/storefront'
  return [
    { ...grant, id: crypto.randomUUID(), category: 'run_command', scope: { kind: 'programs', programs: ['npm', 'git'], root } },
    { ...grant, id: crypto.randomUUID(), category: 'write_file', scope: { kind: 'workplace', root } },
    { ...grant, id: crypto.randomUUID(), category: 'web', scope: { kind: 'domain', domain: 'docs.example.com' } },
  ]
}
