/*
 * Gives an inbox item its icon and its one-line title, both chosen by `kind`. The marks are a
 * plain lookup, while the title also draws on the item's own fields for names, categories and
 * counts. A new kind needs an entry in both: the record type demands a mark, and under strict
 * checks the switch without a default demands a case, or the function could end without its
 * string.
 */
import type { InboxItem } from '#contract/inbox/item.ts'
import type { Translator } from '#contract/text/translator.ts'

import type { IconName } from '../kit/Icon.tsx'
import type { TileTone } from '../kit/IconTile.tsx'

export const inboxMarks: Readonly<Record<InboxItem['kind'], { icon: IconName; tone: TileTone }>> = {
  approval: { icon: 'shield', tone: 'amber' },
  routine_approval: { icon: 'shield', tone: 'orange' },
  user_question: { icon: 'message', tone: 'violet' },
  group_plan: { icon: 'users', tone: 'teal' },
  group_plan_action: { icon: 'users', tone: 'teal' },
  memory: { icon: 'user', tone: 'pink' },
  connector_auth: { icon: 'link', tone: 'blue' },
  provider: { icon: 'key', tone: 'violet' },
  computer_handoff: { icon: 'hand', tone: 'pink' },
  background_task: { icon: 'terminal', tone: 'green' },
  personal_todo: { icon: 'check', tone: 'amber' },
  routine_trigger_error: { icon: 'warning', tone: 'red' },
  routine_proposal: { icon: 'clock', tone: 'orange' },
  routine_missed: { icon: 'clock', tone: 'orange' },
  routines_paused_away: { icon: 'clock', tone: 'orange' },
}

/** Who wants what, in one line. */
export function inboxTitle(item: InboxItem, t: Translator): string {
  // An item without an origin is told in the name of the system.
  const name = item.origin?.botName ?? t('workspace.inboxSystem')
  switch (item.kind) {
    case 'approval':
    case 'routine_approval':
      // The category is part of the key, so each one needs its own text.
      return t(`workspace.inboxAction.${item.approval.category}`, { name })
    case 'user_question':
      return t('workspace.inboxQuestion', { name })
    case 'group_plan':
      // The group's name goes first, then the bot's, then the system's.
      return t('workspace.inboxPlan', { name: item.origin?.groupName ?? name })
    case 'group_plan_action':
      return t('workspace.inboxPlanAction', { name: item.origin?.groupName ?? name })
    case 'memory':
      return t('workspace.inboxMemory', { name })
    case 'connector_auth':
      return t('workspace.inboxConnector', { name: item.name })
    case 'provider':
      return t('workspace.inboxProvider', { name: item.providerId })
    case 'computer_handoff':
      return t('workspace.inboxHandoff', { name })
    case 'background_task':
      // Without a subject name the separator goes too, leaving the task's text alone.
      return [t(`workspace.backgroundTask.task.${item.health.task}`), item.health.subjectName].filter(Boolean).join(' · ')
    case 'personal_todo':
      // Shown as it was written, without translation.
      return item.todo.title
    case 'routine_trigger_error':
      return t('routines.triggerErrorCard', { name: item.routine.name })
    case 'routine_proposal':
      return t('routines.proposal.card', { name })
    case 'routine_missed':
      return t('routines.missedCard')
    case 'routines_paused_away':
      return t('routines.awayCard', { count: item.count })
  }
}
