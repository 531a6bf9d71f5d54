import { section as names } from '../text/sections/toolNames.ts'
import type { TextKey } from '../text/dictionary.ts'
import type { Translator } from '../text/translator.ts'

/** Those whose name stands among the texts of the feature that they belong to. */
const elsewhere: ReadonlyMap<string, TextKey> = new Map([
  ['todo_list', 'agentWork.readPlan'],
  ['todo_update', 'agentWork.updatePlan'],
  ['task_spawn', 'agentWork.spawnTask'],
  ['task_message', 'agentWork.messageTask'],
  ['task_wait', 'agentWork.waitTask'],
  ['task_cancel', 'agentWork.cancelTask'],
  ['review_start', 'agentWork.startReview'],
  ['browser_network', 'browserDebug.networkLog'],
  ['browser_request', 'browserDebug.request'],
  ['browser_secret', 'browserDebug.reveal'],
  ['browser_debug', 'browserDebug.title'],
  ['browser_inspect', 'browserDebug.select'],
  ['image_generation', 'media.audit.operation'],
  ['skill_propose', 'skills.tool.propose'],
])

const isName = (key: string): key is keyof typeof names => Object.hasOwn(names, key)

/** What a tool that works on the screen is called, with or without the prefix that tells where it works. */
export function computerToolKey(tool: string): TextKey | undefined {
  if (tool.startsWith('browser_')) return 'computerUse.tool.browser'
  const key = `computerUse.tool.${tool.replace(/^computer_/, '')}`
  return isName(key) && /^\w+$/.test(tool) ? key : undefined
}

/** The key of a tool's name, by which a person knows it. */
export function toolNameKey(tool: string): TextKey {
  const known = elsewhere.get(tool)
  if (known) return known
  const key = `tool.${tool}`
  return /^\w+$/.test(tool) && isName(key) ? key : (computerToolKey(tool) ?? 'tool.unknown')
}

export const toolDisplayName = (tool: string, t: Translator): string => t(toolNameKey(tool))

/** What to say while one of these works; each text takes the target with a blank before it. */
const activeToolKeys: ReadonlyMap<string, TextKey> = new Map([
  ['run_command', 'tool.active.command'],
  ['read_file', 'tool.active.read'],
  ['write_file', 'tool.active.write'],
  ['edit_file', 'tool.active.edit'],
  ['find_files', 'tool.active.search'],
  ['search_text', 'tool.active.search'],
  ['web_search', 'tool.active.search'],
  ['web_fetch', 'tool.active.webpage'],
  ['browser_open', 'tool.active.webpage'],
  ['browser_snapshot', 'tool.active.webpage'],
])

/** What a tool does right now. */
export function activeToolLabel(tool: string, target: string | undefined, t: Translator): string {
  if (tool === 'ui_tree') return t('chat.readingWindow')
  const spaced = target ? ` ${target}` : ''
  const key = activeToolKeys.get(tool)
  return key ? t(key, { target: spaced }) : t('tool.executing', { action: toolDisplayName(tool, t), target: spaced })
}
