/*
 * Holds the draft of a Bot made from a built-in role: the role, a name and an optional extra text.
 * Choosing a role fills in its name, the person may edit that, and create sends both off,
 * refreshes the workspace and opens the chat.
 */
import { useState } from 'react'

import type { BuiltinRoleView } from '#contract/builtin/role.ts'
import { RpcError, RpcErrorCodes } from '#contract/rpc/errors.ts'

import { useNavigation } from '../base/navigation.ts'
import { requirePeer, useRpc } from '../base/rpc.ts'
import { useWorkspaceSource } from '../base/workspace.ts'
import { useAction } from '../common/useAction.ts'
import { builtinError } from '../roles/builtinError.ts'

const CREATE_MS = 120_000

/** A Bot that takes on a role, until it is made. */
export function useRoleBot() {
  const { peer } = useRpc()
  const { navigate } = useNavigation()
  const { refresh } = useWorkspaceSource()
  const { busy, error, setError, run } = useAction()
  const [role, setRole] = useState<BuiltinRoleView>()
  const [texts, setTexts] = useState({ name: '', extra: '' })

  const create = async (): Promise<void> => {
    const [name, description] = [texts.name.trim(), texts.extra.trim()]
    // Unlike the extra text, the name is required: a field that was cleared doesn't bring the
    // role's own name back.
    if (!role || !name) return
    const made = await run(
      () =>
        requirePeer(peer).call(
          'builtin.createBot',
          // Only the role's own name gets a number where it is taken.
          { roleId: role.id, ...(name !== role.defaultBotName && { name }), ...(description && { description }) },
          { timeoutMs: CREATE_MS },
        ),
      (failure) => (failure instanceof RpcError && failure.code === RpcErrorCodes.botNameTaken ? 'builtin.custom.nameTaken' : builtinError(failure)),
    )
    if (!made) return
    // Its conversation needs it to be known.
    await refresh()
    navigate({ name: 'chat', botId: made.bot.id })
  }
  return {
    role,
    ...texts,
    // Starts afresh with each role: edits and the error of the former one are dropped. With
    // undefined the choice is undone and the name is empty.
    choose: (next: BuiltinRoleView | undefined): void => {
      setRole(next)
      setTexts({ name: next?.defaultBotName ?? '', extra: '' })
      setError(undefined)
    },
    write: (change: Partial<typeof texts>): void => {
      setTexts((now) => ({ ...now, ...change }))
      // A new name makes the complaint about the old one pointless. Other errors stay, and so does
      // this one while only the extra text changes.
      if (change.name !== undefined && error === 'builtin.custom.nameTaken') setError(undefined)
    },
    busy,
    error,
    create,
  }
}
