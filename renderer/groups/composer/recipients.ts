import type { Bot } from '#contract/bots/bot.ts'
import type { ChatAdditionMode } from '#contract/chat/additions.ts'

import type { LiveRun } from '../../base/liveWork.ts'
import type { Draft } from '../../common/composerDrafts.ts'
import { pickedMentions, resolveGroupMentions } from '../../common/groupMentions.ts'
import { isHelpRequest } from '../../composer/commands/commands.ts'
import type { Recipients } from '../session/groupSession.ts'
import { type SendPlace, sendTarget } from './sendTarget.ts'

export interface RecipientOptions extends SendPlace {
  members: readonly Bot[]
  runs: ReadonlyMap<string, LiveRun>
  /** Somebody waits for the person's decision: what is said now comes after it. */
  isWaiting: boolean
  mode: ChatAdditionMode
}

/** Whom a draft reaches; nothing when a name fits several members, or several of their works could take it. */
export function recipientsOf({ text, picks = [], replyTo, files, stored }: Draft, options: RecipientOptions): Recipients | undefined {
  const { members, runs, isWaiting, mode, conversationId } = options
  const active = members.filter(({ archivedAt }) => !archivedAt)
  const mentions = pickedMentions(active, text, picks)
  let named: string[]
  try {
    named = [...new Set([...resolveGroupMentions(active, text, mentions), ...mentions])]
  } catch {
    return undefined
  }
  // How a command is used is told without anybody's work.
  const asksForHelp = files.length + stored.length === 0 && isHelpRequest(text)
  if (isWaiting || replyTo || asksForHelp || conversationId === undefined) return { mentions }
  const { run, isAmbiguous } = sendTarget(runs, options, named)
  if (isAmbiguous) return undefined
  return { mentions, ...(run && { run: { ...run, topicId: conversationId, mode }, targetBotId: named[0] }) }
}
