/*
 * Holds the fixed facts about permission categories: how each looks, which ones get a row in which
 * section, and which levels can be chosen. Sending out and reading the AI configuration offer no
 * lasting permission, so a caller has to take its choices from levelsOf and not assume three.
 */
import type { Category, Level } from '#contract/permissions/category.ts'

import type { IconName } from '../kit/Icon.tsx'
import type { TileTone } from '../kit/IconTile.tsx'

/**
 * The Record type asks for an entry for each category of the contract, also for those that have no
 * row in the sections.
 */
export const categoryLooks: Readonly<Record<Category, { name: IconName; tone: TileTone }>> = {
  run_command: { name: 'terminal', tone: 'ink' },
  read_file: { name: 'eye', tone: 'blue' },
  list_dir: { name: 'folder', tone: 'teal' },
  write_file: { name: 'edit', tone: 'green' },
  web: { name: 'globe', tone: 'blue' },
  computer: { name: 'hand', tone: 'pink' },
  connector: { name: 'plug', tone: 'violet' },
  send_out: { name: 'send', tone: 'orange' },
  read_ai_config: { name: 'bot', tone: 'violet' },
  read_messages: { name: 'message', tone: 'violet' },
  agent_delegation: { name: 'users', tone: 'amber' },
  bot_management: { name: 'bot', tone: 'blue' },
  work_dispatch: { name: 'briefcase', tone: 'amber' },
  vesk_repair: { name: 'refresh', tone: 'teal' },
  settings_change: { name: 'settings', tone: 'neutral' },
}

/** On this computer, and beyond it. Only kinds of action that Bots have the tools for. */
export const localCategories = ['run_command', 'write_file', 'read_file', 'list_dir'] as const satisfies readonly Category[]
export const sharingCategories = ['send_out', 'read_messages'] as const satisfies readonly Category[]
/**
 * Built from the two lists, whose literal types are kept by as const, so a category added there is
 * included here too. The web is named separately because it is in neither list.
 */
export type ShownCategory = (typeof localCategories)[number] | (typeof sharingCategories)[number] | 'web'

/** What leaves the computer is never allowed for good. */
export const levelsOf = (category: Category): readonly Level[] =>
  category === 'send_out' || category === 'read_ai_config' ? ['never', 'ask'] : ['never', 'ask', 'always']
