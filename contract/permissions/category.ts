import * as z from 'zod'

/** What only the lead Bot can be allowed to do. */
export const VESK_MANAGER_CATEGORIES = ['bot_management', 'work_dispatch', 'vesk_repair', 'settings_change'] as const

/** The kinds of action that a permission decides about. */
export const CategorySchema = z.enum([
  'run_command',
  'connector',
  'computer',
  'read_file',
  'list_dir',
  'write_file',
  'read_ai_config',
  'read_messages',
  'send_out',
  'web',
  'agent_delegation',
  ...VESK_MANAGER_CATEGORIES,
])
export type Category = z.infer<typeof CategorySchema>

const managerCategories: ReadonlySet<string> = new Set(VESK_MANAGER_CATEGORIES)
export const isVeskManagerCategory = (category: string): category is (typeof VESK_MANAGER_CATEGORIES)[number] => managerCategories.has(category)

export const LevelSchema = z.enum(['never', 'ask', 'always'])
export type Level = z.infer<typeof LevelSchema>
