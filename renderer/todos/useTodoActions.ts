import type { PersonalTodo } from '#contract/todos/todo.ts'

import { requirePeer, useRpc } from '../base/rpc.ts'
import { type Action, useAction } from '../common/useAction.ts'

const CALL_MS = 15_000

export interface TodoKeeper {
  /** Takes what the brain made of the todo. */
  record?: (todo: PersonalTodo) => void
  /** It was deleted. */
  removed?: () => void
  /** Reads anew whatever shows the todo. */
  refresh: () => Promise<void>
}

export interface TodoActions extends Omit<Action, 'run'> {
  isConnected: boolean
  toggle: () => void
  remove: () => void
}

/** What can be done with a todo wherever it is shown, one thing at a time. */
export function useTodoActions({ id, status }: PersonalTodo, { record, removed, refresh }: TodoKeeper): TodoActions {
  const { peer } = useRpc()
  const { run, ...action } = useAction()
  const toggle = (): void =>
    void run(async (signal) => {
      const next = status === 'open' ? 'done' : 'open'
      record?.(await requirePeer(peer).call('personalTodos.setStatus', { id, status: next }, { signal, timeoutMs: CALL_MS }))
      await refresh()
    })
  const remove = (): void =>
    void run(async (signal) => {
      await requirePeer(peer).call('personalTodos.delete', { id, confirmed: true }, { signal, timeoutMs: CALL_MS })
      removed?.()
      await refresh()
    })
  return { ...action, isConnected: peer !== undefined, toggle, remove }
}
