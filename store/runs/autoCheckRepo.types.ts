import type { AutoCheckSettings } from '#contract/execution/autoCheck.ts'

/** Whether a Bot's changes are checked by themselves. */
export interface BotAutoCheckRepo {
  get(botId: string): AutoCheckSettings | undefined
  set(botId: string, change: { enabled?: boolean; rounds?: number }): AutoCheckSettings | undefined
  /** Never overrides what the person chose. */
  setDefault(botId: string, enabled: boolean): boolean
}

/** The commands that check a folder. */
export interface FolderChecksRepo {
  /** Null asks for a proposal; an empty list doesn't. */
  get(folderKey: string): string[] | null
  set(folderKey: string, path: string, commands: string[]): void
  forget(folderKey: string): void
}
