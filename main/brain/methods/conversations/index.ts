/*
 * Reads and switches the automatic approval of a conversation. Every call ends in stateOf, so a
 * change is answered with the state read back after it, together with how commands are isolated.
 * The call for Windows can record a consent first and then takes the same way as a plain switch.
 */
import type { ConversationYolo } from '#contract/conversations/yolo.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { isolationOf } from '../../services/permissions/circumstances.ts'
import { services as permissionsOf } from '../../services/permissions/index.ts'
import { defineMethods } from '../handlers.ts'

/** The automatic approval of a conversation. */
export const methods = defineMethods((brain) => {
  const { store } = brain
  const stateOf = async (conversationId: string): Promise<ConversationYolo> => {
    if (!store.topics.get(conversationId)) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_topic')
    // The time is also the switch: null means off, a time means on since then.
    const { autoApprovedAt } = store.topicPermissions.get(conversationId)
    const isolation = await isolationOf(brain)
    return {
      conversationId, enabled: autoApprovedAt !== null, enabledAt: autoApprovedAt, isolation,
      ...(isolation.reason === 'windows_unisolated' && { windowsDirectRun: isolation.windowsYoloConsent ? 'consented' : 'needs_consent' }),
    }
  }
  const set = async (conversationId: string, isOn: boolean): Promise<ConversationYolo> => {
    // Checked here as well, since the check in stateOf would come only after the change.
    if (!store.topics.get(conversationId)) throw new RpcError(RpcErrorCodes.invalidParams, 'unknown_topic')
    permissionsOf(brain).setAutoApproval(conversationId, isOn)
    return stateOf(conversationId)
  }
  return {
    'conversations.yolo.get': ({ conversationId }) => stateOf(conversationId),
    'conversations.yolo.set': ({ conversationId, enabled }) => set(conversationId, enabled),
    'conversations.yolo.enableOnWindows': ({ conversationId, acknowledged }) => {
      if (acknowledged) {
        // The consent goes into the settings and not to the conversation, so it holds beyond this
        // one. It is stored before set runs, so that the state read at the end can already reflect
        // it.
        const settings = store.settings.set({ yoloUnisolatedCommands: true, yoloUnisolatedCommandsAt: new Date().toISOString() })
        brain.emit('settings.changed', settings)
      }
      return set(conversationId, true)
    },
  }
})
