/*
 * Words the entries about approvals, policy, grants and modes. Many sentences wrap the operation
 * text that auditOperation builds from the same detail, so the action is described the same way
 * whether it was asked for or blocked.
 */
import type { TextKey } from '#contract/text/dictionary.ts'

import { auditOperation } from '../operation.ts'
import { auditReason } from '../reason.ts'
import { byReason, type Wording, type Wordings } from './wording.ts'

const about = (key: TextKey): Wording => (detail, t) => t(key, { operation: auditOperation(detail, t) })

/** What was asked for, allowed and refused. */
export const decisionWords: Wordings = {
  'approval.requested': about('audit.describe.approval'),
  'approval.resolved': about('audit.describe.approval'),
  'approval.paused': 'audit.summary.approval.paused',
  'policy.denied': (detail, t) => {
    // This code also arrives under policy.denied, but its text stands alone and must not be put
    // into the sentence for blocked operations.
    if (detail.reasonCode === 'workspace_folder_added') return t('policy.reason.workspace_folder_added')
    return t('audit.describe.blocked', { operation: auditOperation(detail, t), reason: auditReason(detail, t, 'policy.denied') })
  },
  'grant.created': about('audit.describe.permission'),
  'grant.revoked': about('audit.describe.permission'),
  'permissions.changed': byReason({
    sandbox_outside_remembered: 'audit.reason.directRunSaved',
    sandbox_outside_remember_not_saved: 'audit.reason.directRunNotSaved',
  }, 'audit.permissions.updated'),
  'yolo.changed': ({ decision, reasonCode }, t) => {
    // The two codes for unisolated commands go first, because a decision of allow would otherwise
    // turn either into the plain text for switching on.
    if (reasonCode === 'yolo_unisolated_commands_on') return t('yolo.audit.unisolatedOn')
    if (reasonCode === 'yolo_unisolated_commands_off') return t('yolo.audit.unisolatedOff')
    return t(decision === 'allow' || reasonCode === 'yolo_on' ? 'yolo.audit.on' : 'yolo.audit.off')
  },
  'network.changed': byReason({ proxy_enabled: 'audit.proxy.enabled', proxy_disabled: 'audit.proxy.disabled' }, 'audit.proxy.updated'),
}
