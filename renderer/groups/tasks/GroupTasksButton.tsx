import type { Group } from '#contract/groups/group.ts'

import { Button } from '../../kit/Button.tsx'
import { Icon } from '../../kit/Icon.tsx'
import { useT } from '../../kit/texts.ts'
import { useTaskCounts } from './useGroupTasks.ts'

/** In a group's header, once its members have been given something to do: how much of it is open. */
export function GroupTasksButton({ group, isOpen, onToggle }: { group: Group; isOpen: boolean; onToggle: () => void }) {
  const t = useT()
  const { openCount = 0, closedCount = 0 } = useTaskCounts(group) ?? {}
  if (openCount + closedCount === 0 && !isOpen) return null
  const title = openCount > 0 ? `${t('group.tasks')} · ${t('group.openTaskCount', { count: openCount })}` : t('group.tasks')
  return (
    <Button variant="pill" aria-label={title} title={title} aria-expanded={isOpen} onClick={onToggle}>
      <Icon name="plan" size={16} />
      {openCount > 0 && <span aria-hidden>{openCount}</span>}
    </Button>
  )
}
