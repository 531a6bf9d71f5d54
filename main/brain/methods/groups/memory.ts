/*
 * Lists, saves and removes the memories a group owns, and settles proposals for new ones. Each
 * call first turns the group id into an owner, which fails for an unknown group, and changes go
 * through the memory service.
 */
import type { MemoryOwner } from '#contract/memory/memory.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { knownGroup } from '../../services/groups/knownGroup.ts'
import { services as memoriesOf } from '../../services/memory/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { store } = brain
  const ownerOf = (groupId: string): MemoryOwner => ({ scope: 'group', ownerId: knownGroup(brain, groupId).id })
  return {
    'groups.memory.list': ({ groupId }) => {
      const owner = ownerOf(groupId)
      return { memories: store.memories.list([owner], { limit: 100 }), proposals: store.memoryProposals.pending(owner) }
    },
    'groups.memory.save': ({ groupId, id, expectedUpdatedAt, ...content }) => {
      const owner = ownerOf(groupId)
      // Without an id the content is imported as a new memory. If that yields none, known stays
      // undefined below and the call ends in the conflict error.
      if (id === undefined) {
        const { memory } = memoriesOf(brain).manage(owner, { action: 'import', ...content })
        if (memory) return memory
      }
      const known = id === undefined ? undefined : store.memories.get(id)
      // A caller that passes the time it last saw is refused once the memory has changed since;
      // without it, the edit goes ahead.
      if (!known || (expectedUpdatedAt !== undefined && expectedUpdatedAt !== known.updatedAt)) throw new RpcError(RpcErrorCodes.busy, 'memory_conflict')
      return memoriesOf(brain).edit(owner, known.id, content)
    },
    'groups.memory.remove': ({ groupId, id }) => {
      memoriesOf(brain).edit(ownerOf(groupId), id, 'remove')
      return { ok: true }
    },
    'groups.memory.resolve': ({ groupId, proposalId, accept }) => {
      // An unknown proposal has no owner, so it fails this check just like one of another group.
      if (store.memoryProposals.get(proposalId)?.ownerId !== ownerOf(groupId).ownerId) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_memory_proposal')
      return memoriesOf(brain).resolve(proposalId, accept)
    },
  }
})
