/*
 * Maps the name of a tool to the icon shown beside its step. The table is written by icon, for
 * easy reading, and turned round once into a map by name when the module loads. Names that aren't
 * in it are matched by their prefix, and the last resort is the settings icon.
 */
import type { IconName } from '../../kit/Icon.tsx'

/**
 * Each name should stand in one row only: in the map built from this, a later row would replace
 * the icon of an earlier one.
 */
const tools: readonly (readonly [icon: IconName, names: readonly string[]])[] = [
  ['file', ['read_file', 'office_read', 'office_inspect', 'office_capabilities', 'project_notes', 'memory_read']],
  ['edit', ['write_file', 'edit_file', 'apply_patch', 'office_create', 'office_edit', 'review_finding']],
  ['folder', ['list_dir', 'find_files', 'reveal_in_folder', 'execution_targets', 'workplace_use_runner']],
  ['search', ['search_text', 'code_navigate', 'code_outline', 'code_symbols', 'code_map', 'memory_search']],
  ['terminal', ['run_command', 'background_command', 'write_stdin', 'check_command_propose']],
  ['globe', ['web_fetch', 'web_search', 'local_network', 'browser_debug', 'browser_inspect']],
  ['check', [
    'todo_list', 'todo_update', 'todo_pause', 'personal_todo', 'group_plan', 'task_status', 'task_spawn', 'task_message',
    'task_wait', 'task_cancel', 'assign_task', 'finish_task', 'delivery_evidence',
  ]],
  ['audit', ['review_start']],
  ['clock', ['routine_propose', 'routine_query', 'routine_flag_attention']],
  ['message', ['ask_user', 'ask_bot', 'read_messages', 'send_file', 'phone_sms_code', 'phone_calls', 'phone_notifications']],
  ['bot', ['delegate_to_agent']],
  ['users', ['team_list', 'team_directory', 'bot_manage', 'group_manage', 'catalog_install']],
  ['arrow', ['send_to_bot', 'send_to_group']],
  ['shield', ['vesk_health_check', 'vesk_repair']],
  ['settings', ['settings_read', 'settings_change']],
  ['image', ['image_generation', 'image_result', 'phone_media', 'phone_media_get', 'office_preview', 'office_render']],
  ['hand', ['screenshot', 'ui_tree', 'ui_action', 'pointer', 'keys', 'open_app', 'open_file']],
  ['puzzle', [
    'skill_propose', 'tool_discover', 'connection_needed', 'connector_discover', 'connector_call', 'calendar_list_events',
    'calendar_create_event', 'contacts_count', 'contacts_search', 'contacts_create',
  ]],
  ['pin', ['memory_add', 'memory_update', 'memory_remove']],
]

const icons: ReadonlyMap<string, IconName> = new Map(tools.flatMap(([icon, names]) => names.map((name) => [name, icon] as const)))

/** The kind of work that a tool does, as an icon. */
export function toolIcon(tool: string): IconName {
  // The whole name is tried first, then the part after `computer_`. So `computer_keys` is looked
  // up as `keys` and gets `hand`, the same icon as the plain tool.
  const known = icons.get(tool) ?? (tool.startsWith('computer_') ? icons.get(tool.slice('computer_'.length)) : undefined)
  // Comes after the table, so a listed `browser_` tool could have another icon. An unlisted
  // `browser_` name gets `globe`, and `computer_` with an unlisted rest gets `settings`.
  return known ?? (tool.startsWith('browser_') ? 'globe' : 'settings')
}
