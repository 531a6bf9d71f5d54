/** What refused or failed a piece of a Bot's work. */
export type ExecCode =
  | 'command_path_discovery_failed' | 'command_not_found' | 'command_failed' | 'docker_permission_changed' | 'docker_command_invalid'
  | 'docker_unsupported' | 'docker_endpoint_unavailable' | 'docker_endpoint_changed' | 'invalid_input' | 'outside_workplace'
  | 'isolation_unavailable' | 'isolation_scan_limit' | 'busy' | 'closed' | 'timeout' | 'write_timeout' | 'file_failed' | 'file_not_found'
  | 'file_not_directory' | 'file_filter_mismatch' | 'file_sensitive' | 'file_access_denied' | 'file_conflict' | 'file_in_use'
  | 'edit_not_unique' | 'edit_overlap' | 'output_failed' | 'web_blocked' | 'web_failed' | 'git_unavailable'
  | 'connector_server_unavailable' | 'authorization_changed' | 'managed_identity_changed' | 'script_changed' | 'interpreter_untrusted'

/** The nearer cause, where one is known. */
export type ExecReason =
  | 'path_canonicalization_failed' | 'write_path_alias' | 'write_path_protected' | 'write_path_hardlink' | 'write_path_outside_root'
  | 'workspace_root_alias' | 'workspace_identity_missing' | 'workspace_identity_changed' | 'proxy_auth_failed' | 'proxy_unavailable'
  | 'proxy_credentials_unavailable' | 'unsupported_url' | 'private_address' | 'domain_denied' | 'unsupported_content_type'
  | 'response_too_large' | 'redirect_limit' | 'http_status' | 'cancelled' | 'timeout' | 'dns_failed' | 'connection_failed' | 'tls_failed'
  | 'body_failed' | 'html_failed' | 'cleanup_failed' | 'process_spawn_failed' | 'unsupported_platform' | 'isolation_start_failed'
  | 'seccomp_helper_unavailable' | 'ripgrep_unavailable'

/** Work for a Bot that was refused or failed, told with fixed words that policies, records and pages understand. */
export class ExecError extends Error {
  /**
   * An instance field rather than the class's own name, so String(error) gives "ExecError: busy"
   * for the code busy.
   */
  override readonly name = 'ExecError'
  readonly code: ExecCode
  /**
   * Undefined where only the code is known. The word timeout is in both lists, so a check for it
   * has to name the field it means.
   */
  readonly reason: ExecReason | undefined

  /**
   * A cause without a reason needs undefined in the second place, as in new
   * ExecError('file_failed', undefined, { cause }).
   */
  constructor(code: ExecCode, reason?: ExecReason, options?: ErrorOptions) {
    // The message holds nothing but the fixed words: web_failed with dns_failed reads "web_failed:
    // dns_failed", and without a reason just "web_failed". Details of an underlying error travel
    // only as the cause in the options.
    super(reason ? `${code}: ${reason}` : code, options)
    this.code = code
    this.reason = reason
  }
}
