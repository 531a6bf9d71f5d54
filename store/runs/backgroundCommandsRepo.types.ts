/*
 * Describes the store of background commands in plain types, without a schema or a database behind
 * them. A command is inserted without its outcome, `finish` supplies that, and the reads give back
 * the whole record, with processes or a place where a caller needs them.
 */
import type { BackgroundCommand, BackgroundCommandRecord, BackgroundCommandStatus, BackgroundStopReason } from '#contract/execution/backgroundCommand.ts'

export type StoredBackgroundCommand = Pick<
  BackgroundCommand,
  'id' | 'botId' | 'conversationId' | 'groupId' | 'runId' | 'toolCallId' | 'command' | 'status' | 'stopReason' | 'exitCode' | 'startedAt' | 'endedAt'
> & { logPath: string }
/**
 * The start is kept beside each pid because the system can give the same number to a later
 * process.
 */
export interface CommandProcesses {
  group: number
  processes: { pid: number; started: string }[]
}
export interface CommandQuery {
  state: 'running' | 'ended'
  ids?: string[]
  botId?: string
  groupId?: string
  from?: string
  before?: string
  limit?: number
}

/** Commands that outlive the tool call that started them, and the processes to find again after a restart. */
export interface BackgroundCommandsRepo {
  insert(command: Omit<StoredBackgroundCommand, 'status' | 'stopReason' | 'exitCode' | 'endedAt'>): void
  get(id: string): StoredBackgroundCommand | undefined
  conversationBusy(conversationId: string): boolean
  list(botId: string, limit?: number, conversationId?: string): StoredBackgroundCommand[]
  /**
   * `before` in the query takes the id of a command, so the last one of a page leads to the next
   * page.
   */
  page(query: CommandQuery): (StoredBackgroundCommand & Pick<BackgroundCommandRecord, 'place'>)[]
  running(): (StoredBackgroundCommand & CommandProcesses)[]
  setProcesses(id: string, processes: CommandProcesses): void
  finish(
    id: string,
    end: { status: Exclude<BackgroundCommandStatus, 'running'>; stopReason: BackgroundStopReason | null; exitCode: number | null },
    at?: string,
  ): void
  hasUnverified(): boolean
  unverified(after?: string): (StoredBackgroundCommand & CommandProcesses)[]
  confirmStopped(id: string): void
  /**
   * Takes milliseconds, unlike the `at` of `finish`, which is a text.
   */
  prune(now?: number): void
}
