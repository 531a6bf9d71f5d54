/*
 * Passes a person's answers and new writable folders to the permissions service, while the lists
 * of approvals are read straight from the store.
 */
import { services as permissionsOf } from '../../services/permissions/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { approvals } = brain.store
  return {
    'approvals.resolve': (answer) => {
      const { superseded } = permissionsOf(brain).answer(answer)
      // `superseded` appears in the reply only when the service returned something for it.
      return { ok: true, ...(superseded && { superseded }) }
    },
    'approvals.pending': (page) => approvals.pending(page),
    'approvals.groupTimeline': ({ groupId, topicId, ...page }) => approvals.timeline(groupId, topicId, page),
    'approvals.groupFocus': ({ groupId }) => approvals.focus(groupId) ?? null,
    'approvals.addWritableFolder': async ({ id }, { signal }) => ({ added: await permissionsOf(brain).addWritableFolder(id, signal) }),
  }
})
