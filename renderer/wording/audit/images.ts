import type { AuditDetail } from '#contract/audit/detail.ts'
import type { TextKey } from '#contract/text/dictionary.ts'
import type { Translator } from '#contract/text/translator.ts'

import { safeAuditText } from './safeText.ts'

const reasons: Readonly<Partial<Record<string, TextKey>>> = {
  done: 'activity.done',
  aborted: 'audit.reason.stopped',
  timeout: 'errors.image_timeout',
  permission_denied: 'media.error.permission_denied',
  image_approval_declined: 'media.error.approvalDeclined',
  image_replacement_approval_declined: 'media.error.replacementApprovalDeclined',
  image_input_required: 'errors.image_input_required',
  image_mode_mismatch: 'errors.image_mode_mismatch',
  image_unsupported: 'errors.image_unsupported',
  image_url_unavailable: 'errors.image_url_unavailable',
  no_model: 'errors.no_model',
  auth_failed: 'errors.auth_failed',
  billing: 'errors.billing',
  network: 'errors.network',
  proxy_unavailable: 'errors.proxy_unavailable',
  proxy_auth_failed: 'errors.proxy_auth_failed',
  proxy_credentials_unavailable: 'errors.proxy_credentials_unavailable',
  proxy_unsupported: 'errors.proxy_unsupported',
  rate_limited: 'errors.rate_limited',
  provider_error: 'errors.provider_error',
  provider_overloaded: 'errors.provider_overloaded',
  provider_rejected: 'errors.provider_rejected',
  internal: 'errors.internal',
}

/** How making an image ended, where that is known. */
export function imageReasonKey({ reasonCode, reason = '' }: AuditDetail): TextKey | undefined {
  const code = reasonCode ?? reason
  return Object.hasOwn(reasons, code) ? reasons[code] : undefined
}

export const auditImageReason = (detail: AuditDetail, t: Translator): string =>
  t(imageReasonKey(detail) ?? 'audit.reason.generic', { address: t('network.unknown') })

/** A provider of the person's own, which no sign-in names. */
export const auditImageProvider = ({ providerName, providerId }: AuditDetail, t: Translator): string =>
  safeAuditText(providerName ?? providerId) || t('audit.provider.unknown')

export const auditImageModel = ({ modelId }: AuditDetail, t: Translator): string => safeAuditText(modelId) || t('media.audit.unknownModel')
