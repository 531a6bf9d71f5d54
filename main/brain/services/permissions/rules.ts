import type { PolicyStep, Risk } from '#contract/approvals/policy.ts'
import type { PolicyReason } from '#contract/approvals/reasons.ts'
import type { Category } from '#contract/permissions/category.ts'
import type { ToolCategory } from '#contract/tools/definition.ts'

import type { Place } from './places.ts'

/**
 * What holds for an act before anybody's settings. "info" leaves it to the category's level; "allow" asks nobody where the
 * level would; "ask" asks even where the level is "always"; "deny" is final.
 */
export interface Rule extends Pick<PolicyStep, 'axis' | 'effect'> {
  readonly code: PolicyReason
  readonly risk?: Risk
  /** A person's lasting permission can answer it. */
  readonly canLast?: true
  /** So can the automatic approval of a conversation. */
  readonly canBeAutomatic?: true
  /** The person can make it an exception for the programs that do it. */
  readonly canBeExcepted?: true
}

const byLevel = { axis: 'boundary', effect: 'info', canLast: true, canBeAutomatic: true } as const
const closed = { axis: 'boundary', code: 'protected_path', effect: 'deny' } as const

/** Files and folders. */
export const placeRules: Readonly<Record<Place, Readonly<Record<'read' | 'write', Rule>>>> = {
  workplace: { read: { ...byLevel, code: 'inside_workplace' }, write: { ...byLevel, code: 'inside_workplace' } },
  /** Whatever it says steers Bots from then on. */
  notes: { read: { ...byLevel, code: 'inside_workplace' }, write: { axis: 'intrinsic', code: 'project_notes_confirmation', effect: 'ask' } },
  readonly: { read: { ...byLevel, code: 'inside_workplace' }, write: { axis: 'boundary', code: 'readonly_workplace', effect: 'deny' } },
  own: { read: { axis: 'boundary', code: 'bot_attachment', effect: 'allow' }, write: { axis: 'boundary', code: 'outside_workplace_write', effect: 'ask' } },
  /** A Bot that could write there would teach itself. */
  skill: { read: { axis: 'boundary', code: 'bot_skill', effect: 'allow' }, write: closed },
  outside: {
    read: { axis: 'boundary', code: 'outside_workplace', effect: 'ask', canLast: true },
    write: { axis: 'boundary', code: 'outside_workplace_write', effect: 'ask' },
  },
  aiConfig: { read: { axis: 'boundary', code: 'read_ai_config_once', effect: 'ask' }, write: closed },
  closed: { read: closed, write: closed },
}

/** Sites, and what costs money there. */
export const siteRules = {
  public: { ...byLevel, code: 'public_web_read' },
  notListed: { axis: 'boundary', code: 'domain_not_allowed', effect: 'deny' },
  /** The words of a search go to somebody whom the person hasn't chosen yet. */
  search: { ...byLevel, code: 'search_disclosure_required' },
  chosenSearch: { axis: 'boundary', code: 'configured_search_endpoint', effect: 'allow' },
  private: { axis: 'boundary', code: 'private_network_confirmation', effect: 'ask' },
  /** A program of the person's own. */
  service: { axis: 'boundary', code: 'local_service_once', effect: 'ask', canBeExcepted: true },
  /** They let just these programs reach it. */
  allowedService: { axis: 'grant', code: 'local_service', effect: 'allow' },
  paid: { axis: 'intrinsic', code: 'paid_generation_confirmation', effect: 'ask', canLast: true },
} as const satisfies Record<string, Rule>

/** Connections to tools outside, by what the person decided about them. */
export const connectionRules = {
  first_use: { axis: 'connector', code: 'connector_access', effect: 'info', canLast: true },
  /** They gave the connection to this very Bot, and the call only reads. */
  given: { axis: 'connector', code: 'connector_read', effect: 'allow' },
  each_time: { axis: 'connector', code: 'connector_confirmation_required', effect: 'ask' },
} as const satisfies Record<string, Rule>

/** What goes out is read by the person first, whatever the level; only for a Bot that speaks for itself they may trust a target. */
export const sendRules = {
  user: { axis: 'connector', code: 'user_send_confirmation', effect: 'ask' },
  bot: { axis: 'connector', code: 'bot_send_confirmation', effect: 'ask', canLast: true },
} as const satisfies Record<string, Rule>

/** Commands, the first that fits. */
export const commandRules = {
  asAdministrator: { axis: 'danger', code: 'privilege_escalation_denied', effect: 'deny', risk: 'danger' },
  touchesClosed: closed,
  /** Commands get around no other level that is "never". */
  writesDenied: { axis: 'category', code: 'permission_never', effect: 'deny' },
  networkDenied: { axis: 'boundary', code: 'domain_not_allowed', effect: 'deny' },
  /** Outside the sandbox a command may do all that the person may. */
  outsideStrict: { axis: 'boundary', code: 'outside_sandbox_strict', effect: 'deny' },
  outsideNoBlock: { axis: 'boundary', code: 'outside_sandbox_no_block', effect: 'deny' },
  outsideOnce: { axis: 'danger', code: 'outside_sandbox_once', effect: 'ask', risk: 'danger' },
  outsideCommand: { axis: 'danger', code: 'sandbox_outside_command', effect: 'ask', risk: 'danger' },
  outsideAllowed: { axis: 'grant', code: 'grant_matched', effect: 'allow' },
  /** There it may do all that the person may, and nobody here can tell what that is. */
  ssh: { axis: 'boundary', code: 'host_ssh_static_identity', effect: 'ask' },
  /** So may whatever runs there, once it is told to use this computer's files. */
  docker: { axis: 'danger', code: 'docker_access', effect: 'ask', risk: 'danger' },
  dangerous: { axis: 'danger', code: 'dangerous_operation', effect: 'ask', risk: 'danger' },
  notIsolated: { axis: 'boundary', code: 'isolation_unavailable', effect: 'ask' },
  /** Where the person agreed that automatic approval counts for these. */
  notIsolatedOnWindows: { axis: 'boundary', code: 'windows_unisolated', effect: 'ask', canBeAutomatic: true },
  writesOutside: { axis: 'boundary', code: 'outside_workplace_write', effect: 'ask', canBeExcepted: true },
  readsOutside: { axis: 'boundary', code: 'outside_workplace', effect: 'ask' },
  notUnderstood: { axis: 'danger', code: 'incomplete_analysis', effect: 'ask', canBeAutomatic: true },
  onlyReads: { axis: 'boundary', code: 'readonly_command', effect: 'allow' },
  isolated: { ...byLevel, code: 'sandboxed_command' },
} as const satisfies Record<string, Rule>

/** Everything else. What isn't named here goes by its level, and each time anew. */
export const actionRules: Partial<Record<Category, Rule>> = {
  read_ai_config: { axis: 'category', code: 'read_ai_config_once', effect: 'ask' },
  read_messages: { axis: 'category', code: 'permission_level', effect: 'info', canBeAutomatic: true },
  agent_delegation: { axis: 'category', code: 'permission_level', effect: 'info', canBeAutomatic: true },
  vesk_repair: { axis: 'category', code: 'vesk_repair_confirm', effect: 'ask' },
  settings_change: { axis: 'category', code: 'settings_security_confirm', effect: 'ask' },
}

/** These change nothing by themselves: what they lead to is asked about then. */
export const ownCards: ReadonlySet<ToolCategory> = new Set<ToolCategory>(['tool_discovery', 'workplace_proposal'])

/** The kinds of tools without a level of their own go by another's. */
export function categoryOf(category: ToolCategory): Category {
  switch (category) {
    case 'phone_data':
      return 'read_messages'
    case 'video_generation':
      return 'web'
    case 'tool_discovery':
    case 'workplace_proposal':
      return 'list_dir'
    default:
      return category
  }
}

/** How long a card waits before its run ends; most can be answered later, too, and the Bot then goes on. */
export const CARD_MS = 30 * 60_000
