/*
 * Puts the present phase of a run into a sentence with the seconds it has lasted. The phase picks
 * the case, and the caller's ActivityWords, or else those of the chat, supply most sentences.
 * Reading a window and starting an agent are worded here directly, so other words do not change
 * them.
 */
import type { Translator } from '#contract/text/translator.ts'
import { toolDisplayName } from '#contract/tools/names.ts'

import type { RunActivity } from '../activity/localActivity.ts'

/** What stands before an external agent's name while that agent starts. */
export const AGENT_START_TOOL = 'agent_start:'

export interface ActivityWords {
  waiting: (seconds: number) => string
  preparing: (tool: string, characters: string, seconds: number) => string
  executing: (tool: string, seconds: number) => string
  generatingImage: (seconds: number) => string
}

/** What a run does at this moment, and for how long. */
export function runActivityText(activity: RunActivity, now: number, t: Translator, words: ActivityWords = chatWords(t)): string {
  // Whole seconds, rounded down: 1,999 ms gives 1. A start later than now gives 0 instead of a
  // negative time.
  const seconds = Math.max(0, Math.floor((now - activity.startedAt) / 1000))
  switch (activity.phase) {
    case 'waiting_model':
      return activity.readingWindow ? t('chat.readingWindow') : words.waiting(seconds)
    case 'preparing_tool':
      return words.preparing(toolDisplayName(activity.tool, t), activity.characters.toLocaleString(), seconds)
    case 'executing_tool': {
      const { tool } = activity
      if (tool === 'ui_tree') return t('chat.readingWindow')
      // The agent's name travels inside the tool name, so agent_start:helper is cut to helper
      // before it is shown.
      if (tool.startsWith(AGENT_START_TOOL)) return t('chat.startingAgent', { name: tool.slice(AGENT_START_TOOL.length), seconds: `${seconds}` })
      return tool === 'image_generation' ? words.generatingImage(seconds) : words.executing(toolDisplayName(tool, t), seconds)
    }
  }
}

const chatWords = (t: Translator): ActivityWords => ({
  waiting: (seconds) => t('chat.activity.waiting', { seconds }),
  preparing: (tool, characters, seconds) => t('chat.activity.preparing', { tool, characters, seconds }),
  executing: (tool, seconds) => t('chat.activity.executing', { tool, seconds }),
  generatingImage: (seconds) => t('chat.activity.generatingImage', { seconds }),
})
