/*
 * Turns a failed request into the key of a text for the person, and takes the name of the link out
 * of an import error. connectorError goes from the narrowest clue to the widest: special messages,
 * the table of reasons, a key built from the message, the numeric code, and last a general
 * failure. Both functions rely on the same message form, the SYMLINK prefix, a colon and the item.
 */
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'
import { looksLikeCredentialValue } from '#contract/secrets/credential.ts'
import { hasText, type TextKey } from '#contract/text/dictionary.ts'

const SYMLINK = 'connector_import_symlink'

/** Reasons of the brain whose text is called otherwise. */
const reasons: Readonly<Partial<Record<string, TextKey>>> = {
  gui_dialog_busy: 'connectors.nativeConfirmationWaiting',
  connector_confirmation_cancelled: 'connectors.confirmationCancelled',
  outside_sandbox_cancelled: 'connectors.outsideSandbox.cancelled',
  connector_credential_requires_secret_settings: 'connectors.secretSettingsRequired',
  connector_url_credential_unsupported: 'connectors.urlCredentialUnsupported',
  connector_command_substitution_unsupported: 'connectors.commandSubstitutionUnsupported',
  connector_plugin_secret_reference_unsupported: 'connectors.pluginSecretReferenceUnsupported',
  connector_knowledge_managed: 'connectors.paste.error.knowledgeManaged',
  connector_bringOverSourceChanged: 'connectors.paste.error.bringOverSourceChanged',
  connector_website_approval_required: 'connectors.failure.website_approval_required',
  connector_import_expired: 'connectors.expired',
  'Plugin command path must stay inside its installation root': 'connectors.settingPathOutsideRoot',
  'Plugin command path requires an installation root': 'connectors.settingPathOutsideRoot',
  source_changed: 'connectors.failure.source_changed',
  skill_not_found: 'connectors.stale',
}

/**
 * Asked only when the message gave no text of its own; a code without an entry ends as the general
 * failure.
 */
const codes: ReadonlyMap<number, TextKey> = new Map([
  [RpcErrorCodes.connectorStale, 'connectors.stale'],
  [RpcErrorCodes.pluginImportCommitted, 'connectors.committed'],
  [RpcErrorCodes.pluginImportInvalid, 'connectors.invalid'],
  [RpcErrorCodes.invalidParams, 'connectors.invalid'],
  [RpcErrorCodes.connectorUnavailable, 'connectors.unavailable'],
  [RpcErrorCodes.closed, 'connectors.offline'],
  [RpcErrorCodes.secretsUnavailable, 'connectors.secrets.error.unavailable'],
  [RpcErrorCodes.busy, 'connectors.busy'],
  [RpcErrorCodes.timeout, 'connectors.timeout'],
  [RpcErrorCodes.internal, 'connectors.internal'],
])

/** What to tell the person about a request for a connection that failed. */
export function connectorError(failure: unknown): TextKey {
  // AbortSignal.timeout fails with a DOMException of this name, so a time limit set on this side
  // is told as a timeout, too.
  if (!(failure instanceof RpcError)) return failure instanceof DOMException && failure.name === 'TimeoutError' ? 'connectors.timeout' : 'connectors.failed'
  const { code, message } = failure
  // With another code the same message goes on to the steps below; with closed it ends as offline.
  if (message === 'connector_confirmation_ended' && code === RpcErrorCodes.timeout) return 'connectors.nativeConfirmationTimedOut'
  if (message === SYMLINK || message.startsWith(`${SYMLINK}:`)) return 'connectors.importSymlink'
  // Object.hasOwn keeps inherited names such as "toString" from counting as reasons.
  if (Object.hasOwn(reasons, message)) return reasons[message] ?? 'connectors.failed'
  // "connector_paste_json" gives the family "paste" and the reason "json", hence
  // connectors.paste.error.json. Without a match both stay empty.
  const [, family = '', reason = ''] = /^connector_(paste|import)_(\w+)$/.exec(message) ?? []
  const key = family === 'paste' ? `connectors.paste.error.${reason}` : `connectors.importReason.${reason}`
  // The built key is a guess until the dictionary confirms it; an unknown reason falls back to the
  // code.
  return hasText(key) ? key : (codes.get(code) ?? 'connectors.failed')
}

/** The link that an import failed at, unless its name looks like a key. */
export function connectorSymlinkItem(failure: unknown): string | undefined {
  if (!(failure instanceof RpcError) || !failure.message.startsWith(`${SYMLINK}:`)) return undefined
  const item = failure.message.slice(SYMLINK.length + 1).trim()
  // The whole name and each segment are checked, since a key may stand between slashes:
  // "skills/notes" is looked at as "skills/notes", "skills" and "notes".
  return item && ![item, ...item.split('/')].some(looksLikeCredentialValue) ? item : undefined
}
