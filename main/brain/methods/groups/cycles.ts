/*
 * Reports how far a group's rounds have gone, with zeros when nothing is stored, and lets its
 * rounds continue on request.
 */
import { services as groupsOf } from '../../services/groups/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => ({
  'groups.state': ({ groupId }) => brain.store.groupCycles.get(groupId) ?? { rounds: 0, limited: false, handoffs: 0 },
  'groups.rounds.continue': ({ groupId, ...stop }) => {
    groupsOf(brain).pauses.continueRounds(groupId, stop)
    return { ok: true }
  },
}))
