import type { CommandEnd } from '#platform/sandbox/sandbox.ts'

const seconds = (ms: number): string => `${(ms / 1000).toFixed(ms < 10_000 ? 1 : 0)} s`

/** What a model learns about the commands that it runs. */
export const commands = {
  /** Stands in a log whose middle had to go. */
  logGap: '\n[… the log was too long: what came here is gone …]\n',
  ended: ({ exitCode, durationMs }: Pick<CommandEnd, 'exitCode' | 'durationMs'>): string =>
    `[${exitCode === null ? 'The command was ended from outside' : `Exit code ${exitCode}`} after ${seconds(durationMs)}]`,
  timedOut: (ms: number): string =>
    `[The command took longer than ${seconds(ms)} and was stopped. Give it more time, or start it with background_command if it is to stay.]`,
  stopped: '[The command was stopped]',
  omitted: (logPath: string): string => `[The middle of the output is left out here. All of it is in ${logPath}: read or search that file as you need.]`,
}
