import { useMemo, useState } from 'react'

import type { ChangeCommit } from '#contract/changes/historyMethods.ts'

import type { ChangesScope } from '../source/link.ts'
import type { NumberedRequest } from '../source/useChatChanges.ts'

/** Where the person is in the pane. Only they and what they ask for change it, never the work of a Bot. */
export interface PanePlace {
  readonly scope: ChangesScope
  /** Without one, the conversation's main folder. */
  readonly rootId?: string | undefined
  /** Without one, the last that changed files. */
  readonly runId?: string | undefined
  readonly commit?: ChangeCommit | undefined
  /** The key of the file whose text is shown. */
  readonly opened?: string | undefined
  /** In place of all else. */
  readonly screen?: 'refs' | 'worktrees' | undefined
  /** Files that the next commit leaves out. */
  readonly excluded: ReadonlySet<string>
}

const placeOf = (request: NumberedRequest | undefined): PanePlace => (
  { scope: request?.scope ?? 'uncommitted', runId: request?.runId, opened: request?.path, excluded: new Set() }
)

export function usePaneState(request: NumberedRequest | undefined) {
  const [state, setState] = useState(() => ({ place: placeOf(request), number: request?.number }))
  if (request && request.number !== state.number) {
    setState({ place: { ...placeOf(request), excluded: state.place.excluded }, number: request.number })
  }
  const operations = useMemo(() => {
    const go = (change: Partial<PanePlace>): void => setState((last) => ({ ...last, place: { ...last.place, ...change } }))
    return {
      go,
      open: (opened: string | undefined) => go({ opened }),
      openScope: (scope: ChangesScope) => go({ scope, runId: undefined, commit: undefined, opened: undefined }),
      openCommit: (commit: ChangeCommit | undefined) => go({ commit, opened: undefined }),
      openRoot: (rootId: string | undefined, scope: ChangesScope = 'uncommitted') => (
        go({ rootId, scope, runId: undefined, commit: undefined, opened: undefined, excluded: new Set() })
      ),
      exclude: (keys: readonly string[], isExcluded: boolean) => setState((last) => {
        const excluded = new Set(last.place.excluded)
        for (const key of keys) {
          if (isExcluded) excluded.add(key)
          else excluded.delete(key)
        }
        return { ...last, place: { ...last.place, excluded } }
      }),
    }
  }, [])
  return { ...state.place, ...operations }
}

export type PaneState = ReturnType<typeof usePaneState>
