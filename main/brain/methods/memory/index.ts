import type { MemoryOwner } from '#contract/memory/memory.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { memoryStatus } from '#store/memory/memoryStatus.ts'

import { browse, catalog } from '../../services/memory/browse.ts'
import { services as memoriesOf } from '../../services/memory/index.ts'
import { maintenanceOf } from '../../services/memory/maintenance.ts'
import { isSameOwner, person } from '../../services/memory/owners.ts'
import { defineMethods } from '../handlers.ts'

const ok = { ok: true } as const

/** A Bot's own memory, unless another one is named. */
const ownerOf = ({ botId, scope = 'bot', ownerId = scope === 'user' ? 'user' : botId }: { botId: string } & Partial<MemoryOwner>): MemoryOwner => ({ scope, ownerId })

export const methods = defineMethods((brain) => {
  const { store } = brain
  return {
    'memory.browse': ({ scope, ownerId, ...view }) => browse(store, { scope, ownerId }, view),
    'memory.summary': (owner) => memoryStatus(store.database, owner),
    'memory.details': ({ scope, ownerId, id, before }) => {
      const memory = store.memories.get(id)
      if (!memory || !isSameOwner(memory, { scope, ownerId })) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_memory')
      return { sources: store.memories.sources(memory), history: store.memories.history(id, before) }
    },
    'memory.manage': ({ scope, ownerId, change }) => ({ ...memoriesOf(brain).manage({ scope, ownerId }, change) }),
    'memory.catalog': ({ after }) => catalog(store, after),
    'memory.project': ({ path }) => ({ projectId: store.memories.projectId(path) ?? null }),
    'memory.list': ({ before, limit, state, ...bot }) => {
      const owner = ownerOf(bot)
      return store.memories.list(owner.scope === 'bot' ? [owner, person] : [owner], { before, limit, state })
    },
    'memory.status': ({ botId, ...owner }) => ({
      ...memoryStatus(store.database, botId === undefined ? person : ownerOf({ botId, ...owner })),
      maintenance: maintenanceOf(store, botId),
    }),
    'memory.update': ({ botId, scope, ownerId, id, ...change }) => memoriesOf(brain).edit(ownerOf({ botId, scope, ownerId }), id, change),
    'memory.remove': ({ id, ...bot }) => {
      memoriesOf(brain).edit(ownerOf(bot), id, 'remove')
      return ok
    },
    'memory.clear': (bot) => {
      memoriesOf(brain).clear(ownerOf(bot))
      return ok
    },
    'memory.resolve': ({ proposalId, accept }) => memoriesOf(brain).resolve(proposalId, accept),
  }
})
