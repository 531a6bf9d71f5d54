/*
 * Lists grants and revokes them through the permissions service.
 */
import type { GrantListItem } from '#contract/approvals/methods.ts'

import { services as permissionsOf } from '../../services/permissions/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'grants.list': (page) => brain.store.grants.list(page).map((grant): GrantListItem => {
    const { scope } = grant
    // Only grants for paid images name a provider. If that is a custom one, its name is added for
    // showing; a provider since removed leaves the grant as it is.
    const provider = scope.kind === 'paid_image' ? brain.store.modelProviders.get(scope.provider) : undefined
    return provider?.kind === 'custom' ? { ...grant, providerName: provider.config.name } : grant
  }),
  'grants.revoke': ({ id }) => {
    permissionsOf(brain).revoke(id)
    return { ok: true }
  },
}))
