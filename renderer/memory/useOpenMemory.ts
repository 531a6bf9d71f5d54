import type { MemoryOwner } from '#contract/memory/memory.ts'

import { useNavigation } from '../base/navigation.ts'

/** Opens the memories of an owner where they are shown. */
export function useOpenMemory(): (owner: MemoryOwner) => void {
  const { closeSettings, showDialog, openBotPanel, navigate } = useNavigation()
  return ({ scope, ownerId }) => {
    closeSettings()
    const key = crypto.randomUUID()
    if (scope === 'user') showDialog((current) => (current?.owner === 'about-you' ? current : { owner: 'about-you', key, state: {} }))
    else if (scope === 'project') showDialog({ owner: 'project-memory', key, state: { projectId: ownerId } })
    else if (scope === 'bot') openBotPanel(ownerId, 'memory')
    else navigate({ name: 'chat', groupId: ownerId, groupPanel: 'capabilities' })
  }
}

/** Opens what is known of the person, where the day's budget can be raised. */
export function useOpenMemoryBudget(): () => void {
  const { closeSettings, showDialog } = useNavigation()
  return () => {
    closeSettings()
    const state = { budgetFocus: crypto.randomUUID() }
    showDialog((current) => (current?.owner === 'about-you' ? { ...current, state } : { owner: 'about-you', key: crypto.randomUUID(), state }))
  }
}
