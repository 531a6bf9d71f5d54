/*
 * Makes a group from a template in two steps: choose fetches a plan to look at, and create has the
 * planned group made and opens its chat. Create reads the plan from state, so it does nothing
 * before a plan has arrived or after leave.
 */
import { useState } from 'react'

import type { BuiltinPlan } from '#contract/builtin/methods.ts'

import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspaceSource } from '../base/workspace.ts'
import { useAction } from '../common/useAction.ts'
import { builtinError } from '../roles/builtinError.ts'

/**
 * Two minutes, for the creating call alone; planning passes no limit of its own.
 */
const CREATE_MS = 120_000

/** A group that comes with its members, from the look at it until it is made. */
export function useReadyGroup() {
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const { refresh } = useWorkspaceSource()
  const { busy, error, setError, run } = useAction()
  const [plan, setPlan] = useState<BuiltinPlan>()
  const group = plan?.groups[0]

  const choose = async (templateId: string): Promise<void> => {
    const planned = await run(() => requirePeer(peer).call('builtin.plan', { groups: [templateId], reuseExisting: true }), () => 'builtin.role.loadFailed')
    if (planned) setPlan(planned)
  }
  const create = async (): Promise<void> => {
    if (!group) return
    // Only the template's id goes back, not the planned Bots. The value of reuseExisting must
    // match the one in choose, or the plan shown would rest on other terms than the creation.
    const selection = { groups: [group.templateId], reuseExisting: true, source: 'template' as const }
    const made = await run(() => requirePeer(peer).call('builtin.create', selection, { timeoutMs: CREATE_MS }), builtinError)
    const groupId = made?.groupIds[0]
    if (!groupId) return
    // Its conversation needs it to be known.
    await refresh()
    navigate({ name: 'chat', groupId })
  }
  return {
    group,
    bots: plan?.bots ?? [],
    busy,
    error,
    choose,
    leave: (): void => {
      // Group and bots derive from the plan, so this empties both.
      setPlan(undefined)
      setError(undefined)
    },
    create,
  }
}

export type ReadyGroup = ReturnType<typeof useReadyGroup>
