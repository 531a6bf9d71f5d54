import type { InboxItem } from '#contract/inbox/item.ts'
import type { Language } from '#contract/text/language.ts'
import type { Translator } from '#contract/text/translator.ts'

import type { IconName } from '../kit/Icon.tsx'
import type { TileTone } from '../kit/IconTile.tsx'

export const inboxMarks: Readonly<Record<InboxItem['kind'], { icon: IconName; tone: TileTone }>> = {
  approval: { icon: 'shield', tone: 'amber' },
  routine_approval: { icon: 'shield', tone: 'orange' },
  user_question: { icon: 'message', tone: 'violet' },
  group_plan: { icon: 'users', tone: 'teal' },
  group_plan_action: { icon: 'users', tone: 'teal' },
}

/** Who wants what, in one line. */
export function inboxTitle(item: InboxItem, t: Translator): string {
  const name = item.origin?.botName ?? t('workspace.inboxSystem')
  switch (item.kind) {
    case 'approval':
    case 'routine_approval':
      return t(`workspace.inboxAction.${item.approval.category}`, { name })
    case 'user_question':
      return t('workspace.inboxQuestion', { name })
    case 'group_plan':
      return t('workspace.inboxPlan', { name: item.origin?.groupName ?? name })
    case 'group_plan_action':
      return t('workspace.inboxPlanAction', { name: item.origin?.groupName ?? name })
  }
}

const MINUTE = 60_000

/** Such as "3 hours ago", always with a number. */
export function inboxAge(at: string, now: number, language: Language, t: Translator): string {
  const minutes = Math.floor(Math.max(0, now - Date.parse(at)) / MINUTE)
  if (minutes < 1) return t('workspace.inboxJustNow')
  const format = new Intl.RelativeTimeFormat(language, { numeric: 'always' })
  if (minutes < 60) return format.format(-minutes, 'minute')
  return minutes < 1440 ? format.format(-Math.floor(minutes / 60), 'hour') : format.format(-Math.floor(minutes / 1440), 'day')
}
