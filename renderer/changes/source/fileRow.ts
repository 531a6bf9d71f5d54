import { isGenerated } from '#contract/changes/generated.ts'
import type { ChangeFile, ChangeStatus } from '#contract/changes/status.ts'
import type { TurnFile } from '#contract/changes/turn.ts'

/** A changed file as lists and diffs show it, whichever versions lie between. */
export interface FileRow {
  /** By which the brain knows it. */
  readonly key: string
  /** As people read it. */
  readonly display: string
  /** "command": seen changed after a command, so that nothing tells how. */
  readonly status: ChangeStatus | 'command'
  readonly added: number | null
  readonly removed: number | null
  readonly binary: boolean
  readonly generated: boolean
}

export const fromTurnFile = ({ path, displayPath, kind, added, removed, binary }: TurnFile): FileRow => (
  { key: path, display: displayPath, status: turnStatus[kind], added, removed, binary, generated: isGenerated(displayPath) }
)

const turnStatus = { add: 'added', modify: 'modified', delete: 'deleted', command: 'command' } as const

export const fromChangeFile = ({ path, ...file }: ChangeFile): FileRow => ({ key: path, display: path, ...file })
