/*
 * Shows and changes permissions for everybody, one Bot or one group. A change goes to the
 * permission service first; then the state is read back, emitted and returned, so that listeners
 * and the caller get the same picture.
 */
import type { Permissions } from '#contract/permissions/settings.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import type { PermissionScope } from '#store/approvals/permissionsRepo.ts'

import { isolationOf } from '../../services/permissions/circumstances.ts'
import { services as permissionsOf } from '../../services/permissions/index.ts'
import { defineMethods } from '../handlers.ts'
import { installPackage, protection } from './commandProtection.ts'
import { programFolders } from './programFolders.ts'
import { readSshHosts, sshPlacesOf } from '../../services/permissions/sshHosts.ts'

export const methods = defineMethods((brain) => {
  const { store } = brain
  const shown = async ({ botId, groupId }: PermissionScope = {}): Promise<Permissions> => {
    const global = { ...store.permissions.settings(), isolation: await isolationOf(brain) }
    if (botId !== undefined && !store.bots.get(botId)) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_bot')
    if (groupId !== undefined && !store.groups.get(groupId)) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_group')
    if (botId === undefined && groupId === undefined) return global
    // A Bot goes before a group: with both ids given, only the Bot's overrides are shown.
    const scope = botId === undefined ? { groupId } : { botId }
    // The levels from the global settings stay beside those of the scope. With write_file 'always'
    // for everybody and 'never' for a Bot, `levels` says 'always', while `overrides` and
    // `effective` say 'never'.
    return { ...global, ...scope, overrides: store.permissions.overrides(scope), effective: store.permissions.effective(scope) }
  }
  return {
    'permissions.get': (scope) => shown(scope),
    'permissions.set': async (change) => {
      permissionsOf(brain).set(change)
      const permissions = await shown(change)
      brain.emit('permissions.changed', permissions)
      return permissions
    },
    'permissions.commandProtection': (request) => (request.action === 'check' ? protection() : installPackage(request.dependency)),
    'permissions.sshHosts.list': () => readSshHosts(store.permissions.settings().sshHosts, sshPlacesOf(brain)),
    'permissions.paths.discover': ({ source }, { signal }) => programFolders(source, signal),
    'permissions.allowBlockedWebsite': async ({ noticeId, scope: name, retry }) => {
      // The request gives only the name of a scope. The one to show, with its ids, comes back from
      // the service.
      const { scope, hasRestarted } = permissionsOf(brain).allowBlockedSite(noticeId, name, retry)
      const permissions = await shown(scope)
      brain.emit('permissions.changed', permissions)
      // The field is left out, not false, when nothing was restarted.
      return { ...permissions, ...(hasRestarted && { retryStarted: true as const }) }
    },
  }
})
