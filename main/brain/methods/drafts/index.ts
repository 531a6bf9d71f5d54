/*
 * Shows drafts that wait on an approval and passes their resolution to the permissions service.
 * Reading goes straight to the store.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { services as permissionsOf } from '../../services/permissions/index.ts'
import { defineMethods } from '../handlers.ts'

export const methods = defineMethods((brain) => {
  const { drafts } = brain.store
  const unavailable = (): never => {
    throw new RpcError(RpcErrorCodes.draftUnavailable, 'draft_unavailable')
  }
  return {
    'drafts.status': ({ approvalId, conversationId }) => drafts.status(approvalId, conversationId) ?? unavailable(),
    'drafts.get': ({ approvalId, conversationId }) => {
      const draft = drafts.get(approvalId)
      // Covers both a missing draft and one of another conversation, with the same error for both.
      if (draft?.view.conversationId !== conversationId) return unavailable()
      const { view, payload: { content, calendarPresentation: calendar } } = draft
      // The fields for the calendar are left out altogether when the draft has none, and the name
      // also when it is empty.
      return { ...view, content, ...(calendar && { calendarTimeZone: calendar.timeZone, ...(calendar.name && { calendarName: calendar.name }) }) }
    },
    'drafts.list': (page) => drafts.list(page),
    'drafts.resolve': async (resolution) => ({ ok: true, status: await permissionsOf(brain).drafts.resolve(resolution) }),
  }
})
